import { existsSync } from "node:fs";
import { networkInterfaces } from "node:os";
import { dirname, resolve } from "node:path";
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
    allowedHosts: listed(process.env.ALLOWED_HOSTS).map(hostName),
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

/** People type the address that they open, with all that a browser shows of it. */
function hostName(address: string): string {
  const url = address.includes("://") ? address : `http://${address}`;
  return URL.canParse(url) ? new URL(url).hostname : address;
}

/** What the person who starts it can do about it. */
function explain(error: unknown): string {
  const failure = error as NodeJS.ErrnoException;
  const { code = "", message, path = "", syscall } = failure;
  if (failure instanceof StartError) return message;
  if (code === "EADDRINUSE") {
    return `${message}. Set PORT to another one, and DATA_DIR to another folder: each server has its own.`;
  }
  if (code === "EADDRNOTAVAIL" || code === "ENOTFOUND") {
    return `HOST must be a name or an address of this machine, not "${process.env.HOST}".`;
  }
  if (code === "EACCES" && syscall === "listen") {
    return `Port ${process.env.PORT} is not for everybody. Set PORT to one from 1024 on.`;
  }
  if (/^(EACCES|EPERM|EROFS|SQLITE_READONLY)/.test(code)) {
    const place = existsSync(path) ? path : dirname(path);
    const reason = code === "EROFS" ? "its disk can only be read" : "you lack the rights";
    return (
      `The server can't start, since it can't write to ${place}: ${reason}. ` +
      "Change that, or set DATA_DIR to another folder."
    );
  }
  if (code === "EEXIST" || code === "ENOTDIR") {
    return `DATA_DIR must be a folder, and ${path} can't be one: there is a file in its way.`;
  }
  // A link whose disk is not there.
  if (code === "ENOENT" && syscall === "mkdir") {
    return `DATA_DIR must be a folder, and ${path} leads nowhere. Is its disk connected?`;
  }
  if (/^(ENOSPC|SQLITE_FULL|SQLITE_IOERR)/.test(code)) {
    return (
      `The disk with the data folder is full or fails (${message}), so the server can't start. ` +
      "Nothing was lost. Make room, and start it again."
    );
  }
  return String(failure.stack ?? failure);
}

/** Where phones and browsers find it: a server that listens everywhere has no address of that name. */
function addressesOf(origin: string): string {
  const { hostname, port } = new URL(origin);
  if (hostname !== "0.0.0.0" && hostname !== "[::]") return origin;
  const addresses = Object.values(networkInterfaces())
    .flatMap((found = []) => found)
    .filter(({ family, internal }) => family === "IPv4" && !internal);
  const names = addresses.length > 0 ? addresses.map(({ address }) => address) : ["localhost"];
  return names.map((name) => `http://${name}:${port}`).join(" and ");
}

/** Every line has its time, whoever writes it. */
function tellTimes(): void {
  for (const name of ["log", "warn", "error"] as const) {
    const write = console[name];
    console[name] = (...values) => write(`${new Date().toISOString().slice(0, 19)}Z`, ...values);
  }
}

/** Whoever takes its lines may go, such as a `tee` behind it: the next line would end the server. */
function outliveLog(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
}

async function main(): Promise<void> {
  tellTimes();
  outliveLog();
  const settings = readSettings();
  const server = await startServer(settings);
  let isStopping = false;
  const stop = () => {
    // Whoever stops `npm start` sends several signals; without a listener the next would end it in the middle.
    if (isStopping) return;
    isStopping = true;
    void server.close().then(() => process.exit(0));
  };
  // The last one comes when the window of its terminal is closed; Node forgets that `nohup` told it to ignore that.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, stop);
  // Started by another program (the browser tests), it ends with that program.
  process.once("disconnect", stop);

  // Whoever reads that it runs may stop it at once.
  const { accounts, origin } = server;
  console.log(
    accounts === undefined
      ? `No data in ${settings.dataDir} yet: beginning anew`
      : `${accounts} ${accounts === 1 ? "account" : "accounts"} in ${settings.dataDir}`,
  );
  console.log(`Pelio Chat runs at ${addressesOf(origin)}`);
  process.send?.({ origin });
}

main().catch((error) => {
  console.error(explain(error));
  process.exit(1);
});
