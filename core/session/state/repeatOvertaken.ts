import { CoreError } from "../../kernel/CoreError";

const MAX_READS = 3;

/**
 * The session refuses a read that was overtaken by a change. Whoever waits for it makes it again, three times at most
 * and only while the session is ready: nobody is told to wait for a connection that is there.
 */
export async function repeatOvertaken<Result>(
  isReady: () => boolean,
  read: () => Promise<Result>,
): Promise<Result> {
  for (let reads = 1; ; reads += 1) {
    try {
      return await read();
    } catch (failure) {
      const isOvertaken =
        failure instanceof CoreError && failure.code === "IM_NOT_READY" && isReady();
      if (!isOvertaken || reads === MAX_READS) throw failure;
    }
  }
}
