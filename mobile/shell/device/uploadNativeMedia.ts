import type { ApiAnswer, DeviceFile, UploadTransport } from "../../../core/api/http";
import { mediaBodyBuffer } from "../../../core/api/mediaBytes";
import { CoreError } from "../../../core/kernel/CoreError";

/** Sends private media with progress; ends in one answer, or in one failure that leaves the result open. */
export const uploadNativeMedia = createUploadTransport(() => new XMLHttpRequest());

export function createUploadTransport(createRequest: () => XMLHttpRequest): UploadTransport {
  return (url, { headers, body, signal, onProgress }) =>
    new Promise<ApiAnswer>((resolve, reject) => {
      if (signal.aborted) {
        reject(new CoreError("REQUEST_CANCELLED", "已取消上传。"));
        return;
      }
      const request = createRequest();
      let settled = false;
      const settle = (finish: () => void) => {
        if (settled) return;
        settled = true;
        request.onload = request.onerror = request.onabort = request.ontimeout = null;
        request.upload.onprogress = null;
        signal.removeEventListener("abort", cancel);
        finish();
      };
      const fail = (...failure: ConstructorParameters<typeof CoreError>) =>
        settle(() => reject(new CoreError(...failure)));
      const cancel = () => {
        request.abort();
        fail("REQUEST_CANCELLED", "上传已取消，服务器处理结果仍需核对。");
      };

      request.upload.onprogress = (event) => {
        const total = event.lengthComputable ? event.total : body.byteLength;
        const isPlausible = total > 0 && event.loaded >= 0 && event.loaded <= total;
        if (!settled && !signal.aborted && isPlausible) onProgress?.(event.loaded, total);
      };
      request.onload = () => {
        if (signal.aborted) return cancel();
        // The request follows redirects by itself: all that is left is to refuse the answer.
        if (!isSameAddress(request.responseURL, url)) {
          return fail("REDIRECT_REJECTED", "上传地址发生变化，请检查服务器。");
        }
        settle(() => resolve(answerOf(request)));
      };
      request.onerror = () => fail("NETWORK_ERROR", "上传连接中断，请核对原上传结果。");
      request.onabort = () => fail("REQUEST_CANCELLED", "上传已取消，请核对原上传结果。");
      request.ontimeout = () => fail("REQUEST_TIMEOUT", "上传超时，请核对原上传结果。");
      signal.addEventListener("abort", cancel);
      try {
        request.open("POST", url, true);
        request.withCredentials = false;
        for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
        if (signal.aborted) cancel();
        else request.send("uri" in body ? fileBody(body) : mediaBodyBuffer(body));
      } catch {
        fail("NETWORK_ERROR", "无法开始上传，请检查网络并核对原上传结果。");
      }
    });
}

/** On a phone the request reads the file itself: its bytes never pass through the program. */
const fileBody = ({ uri }: DeviceFile) => ({ uri }) as unknown as Blob;

function isSameAddress(answered: string | undefined, asked: string): boolean {
  try {
    return new URL(answered ?? "").href === new URL(asked).href;
  } catch {
    return false;
  }
}

function answerOf(request: XMLHttpRequest): ApiAnswer {
  const { status, responseText } = request;
  return {
    status,
    redirected: false,
    headers: { get: (name) => request.getResponseHeader(name) },
    json: async () => JSON.parse(responseText),
  };
}
