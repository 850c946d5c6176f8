import { resolve } from "node:path";
import { StartError } from "./failures";
import { type ServerSettings, startServer } from "./listen";

const root = resolve(__dirname, "..");

function readSettings(): ServerSettings {
  const port = Number(process.env.PORT || 4600);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new StartError(`PORT must be a number from 0 to 65535, not "${process.env.PORT}".`);
  }
  return {
    port,
    host: process.env.HOST || "localhost",
    dataDir: resolve(process.env.DATA_DIR || resolve(root, ".data")),
    webDir: resolve(root, process.env.WEB_DIR || "dist/web"),
    allowedHosts: listed(process.env.ALLOWED_HOSTS),
    // Whoever runs a program on this machine needs no tricks.
    proxies: listed(process.env.TRUSTED_PROXY ?? "127.0.0.1 ::1"),
  };
}

function listed(setting = ""): string[] {
  return setting
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);
}

function explain(error: unknown): string {
  const failure = error as NodeJS.ErrnoException;
  if (failure instanceof StartError) return failure.message;
  return failure.code === "EADDRINUSE"
    ? `${failure.message}. Set PORT to another one, and DATA_DIR to another folder: each server has its own.`
    : String(failure.stack ?? failure);
}

async function main(): Promise<void> {
  const server = await startServer(readSettings());
  console.log(`Pelio Chat runs at ${server.origin}`);
  process.send?.({ origin: server.origin });

  const stop = () => void server.close().then(() => process.exit(0));
  process.once("SIGINT", stop);
  process.once("SIGTERM", stop);
  // Started by another program (the browser tests), it ends with that program.
  process.once("disconnect", stop);
}

main().catch((error) => {
  console.error(explain(error));
  process.exit(1);
});
