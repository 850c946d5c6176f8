// What the client needs of the program's HTTP calls. The standard `fetch` fits.

export type ProgressListener = (sentBytes: number, totalBytes: number) => void;

export interface ApiRequest {
  readonly method: "GET" | "POST";
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly redirect: "error";
  readonly credentials: "omit";
  readonly signal: AbortSignal;
  /** It is sent to its end even when the page closes meanwhile. */
  readonly keepalive?: boolean;
}

export type ApiFetch = (url: string, request: ApiRequest) => Promise<ApiResponse>;

/** What is read of an answer; every standard response fits. */
export interface ApiAnswer {
  readonly status: number;
  readonly redirected: boolean;
  readonly type?: string | undefined;
  readonly headers: { get(name: string): string | null | undefined };
  json(): Promise<unknown>;
}

export interface ApiResponse extends ApiAnswer {
  readonly body?: ByteStream | null | undefined;
}

export interface ByteStream {
  getReader(): ByteStreamReader;
}

export interface ByteStreamReader {
  read(): Promise<{ readonly done: boolean; readonly value?: Uint8Array | undefined }>;
  cancel(reason?: unknown): Promise<void>;
  releaseLock(): void;
}

/** A file of the device, which the transport reads while it sends. */
export interface DeviceFile {
  readonly uri: string;
  readonly byteLength: number;
}

export interface UploadRequest {
  readonly method: "POST";
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Uint8Array | DeviceFile;
  readonly redirect: "error";
  readonly credentials: "omit";
  readonly signal: AbortSignal;
  readonly onProgress?: ProgressListener | undefined;
}

export type UploadTransport = (url: string, request: UploadRequest) => Promise<ApiAnswer>;
