import { expect, it } from "vitest";
import { namedRequestFailure } from "./certificateFailure";

it.each([
  [
    "self-signed",
    "javax.net.ssl.SSLHandshakeException: java.security.cert.CertPathValidatorException: Trust anchor for certification path not found.",
    true,
  ],
  ["expired", "javax.net.ssl.SSLHandshakeException: Chain validation failed", true],
  [
    "of another host",
    "javax.net.ssl.SSLPeerUnverifiedException: Hostname chat.example not verified:",
    true,
  ],
  ["not TLS", "javax.net.ssl.SSLHandshakeException: Connection closed by peer", false],
  ["away", "java.net.ConnectException: Failed to connect to chat.example/192.0.2.1:443", false],
])("tells a certificate from a connection: %s", (_, message, isCertificate) => {
  const failure = namedRequestFailure(new Error(`fetch failed: ${message}`));
  expect((failure as { code?: string }).code).toBe(
    isCertificate ? "ERR_FETCH_SERVER_CERTIFICATE" : undefined,
  );
});
