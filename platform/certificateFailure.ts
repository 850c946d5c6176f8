/** How Android's network library says that a server's certificate can't be verified. */
const CERTIFICATE_MESSAGE =
  /\bCert(ificate|Path)\w*Exception\b|\bSSLPeerUnverifiedException\b|Trust anchor|Chain validation failed|Unacceptable certificate/;

/** The failure of a request; one that comes of a certificate gets the code that the program knows it by. */
export function namedRequestFailure(failure: unknown): unknown {
  if (!(failure instanceof Error) || !CERTIFICATE_MESSAGE.test(failure.message)) return failure;
  return Object.assign(failure, { code: "ERR_FETCH_SERVER_CERTIFICATE" });
}
