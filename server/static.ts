import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, resolve, sep } from "node:path";
import { pipeline } from "node:stream/promises";

const contentTypes: Readonly<Record<string, string>> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".m4a": "audio/mp4",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".otf": "font/otf",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

/**
 * What a page may do: run the scripts that come with it, show what it has fetched, and talk to any server, because
 * people type the address of theirs. No other site may frame it. The toolkit writes its styles into the page.
 */
const pagePolicy = [
  "default-src 'none'",
  "script-src 'self'",
  "worker-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  // Large pictures come straight from the server that keeps them.
  "img-src 'self' http: https: blob: data:",
  "media-src 'self' blob: data:",
  "connect-src 'self' http: https: ws: wss: blob: data:",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join("; ");

/** What earlier builds had and this one lacks: pages that are open still ask for it. */
export const earlierFolder = (folder: string) => `${folder}.earlier`;

/** Answers a request with a file of the built web app; any other page address gives its first page. */
export async function serveStatic(
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== "GET" && request.method !== "HEAD") {
    response.writeHead(405, { Allow: "GET, HEAD" }).end();
    return;
  }
  const { url = "/" } = request;
  const path = filePath(folder, url);
  for (const place of [path, filePath(earlierFolder(folder), url)]) {
    const file = place && (await existingFile(place));
    if (file) return sendFile(file, request, response);
  }

  const wantsPage = path !== undefined && extname(path) === "";
  const page = wantsPage ? await existingFile(join(folder, "index.html")) : undefined;
  if (page) return sendFile(page, request, response);
  response.writeHead(404, { "Content-Type": "text/plain; charset=utf-8" }).end("Not found");
}

interface StaticFile {
  path: string;
  size: number;
}

/** The file that an address names, or undefined when it is malformed or leads out of the folder. */
function filePath(folder: string, url: string): string | undefined {
  let pathname: string;
  try {
    pathname = decodeURIComponent(url.split(/[?#]/, 1)[0] ?? "/");
  } catch {
    return undefined;
  }
  if (pathname.includes("\0")) return undefined;
  const root = resolve(folder);
  const path = resolve(root, `.${sep}${pathname}`);
  return path === root || path.startsWith(root + sep) ? path : undefined;
}

async function existingFile(path: string): Promise<StaticFile | undefined> {
  try {
    const facts = await stat(path);
    return facts.isFile() ? { path, size: facts.size } : undefined;
  } catch {
    return undefined;
  }
}

/** The endings of the smaller copies that a build leaves beside its texts, the smallest first. */
const compressions = { br: ".br", gzip: ".gz" } as const;

async function sendFile(
  file: StaticFile,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const smaller = await compressedCopy(file, request);
  const { path, size } = smaller?.copy ?? file;
  response.writeHead(200, {
    "Content-Type": contentTypes[extname(file.path)] ?? "application/octet-stream",
    ...(smaller && { "Content-Encoding": smaller.encoding }),
    "Content-Length": size,
    Vary: "Accept-Encoding",
    // Built files carry a hash in their name; a page that names them must be asked for anew.
    "Cache-Control": /[.-][0-9a-f]{32}\./.test(file.path)
      ? "public, max-age=31536000, immutable"
      : "no-cache",
    "X-Content-Type-Options": "nosniff",
    // The sites that people are sent to need not know where they chat.
    "Referrer-Policy": "no-referrer",
    ...(extname(file.path) === ".html" && { "Content-Security-Policy": pagePolicy }),
  });
  if (request.method === "HEAD") {
    response.end();
    return;
  }
  await pipeline(createReadStream(path), response);
}

async function compressedCopy(file: StaticFile, request: IncomingMessage) {
  const accepted = String(request.headers["accept-encoding"] ?? "")
    .split(",")
    .filter((entry) => !/;\s*q=0(\.0*)?\s*$/.test(entry))
    .map((entry) => entry.split(";", 1)[0]?.trim());
  for (const [encoding, ending] of Object.entries(compressions)) {
    const copy = accepted.includes(encoding) && (await existingFile(file.path + ending));
    if (copy) return { copy, encoding };
  }
  return undefined;
}
