import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { jsonKey } from "../../lib/jsonKey";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import type { SessionFailure } from "../ui/page/contracts";
import { errorText } from "../ui/page/texts";
import { useAction } from "../ui/page/useAction";

export interface SessionFeedbackProps {
  readonly snapshot: SessionSnapshot;
  readonly sessionError: string;
  readonly sessionFailure?: SessionFailure | undefined;
  readonly sessionNotice: string;
  /** Present only while the failed chat connection may be tried again. */
  readonly retryFailedChat?: (() => Promise<void>) | undefined;
  readonly topInset?: number | undefined;
}

/** What the sign-in and the connection of this account have to report, above its pages. */
export function SessionFeedback({
  snapshot,
  sessionError,
  sessionFailure,
  sessionNotice,
  retryFailedChat,
  topInset = 0,
}: SessionFeedbackProps) {
  const { language, choose } = useLocale();
  const { scope, generation, error } = snapshot;
  const { runRead, busy, readError } = useAction(jsonKey(scope?.scopeKey ?? null, generation));
  const connection = retryFailedChat && {
    readError: readError || (error && errorText(error, language)),
    retryLabel: choose("重试聊天连接", "Retry Chat Connection"),
    onRetry: () => void runRead(retryFailedChat),
  };
  return (
    <Feedback
      error={sessionFailure ? errorText(sessionFailure.cause, language) : sessionError}
      notice={sessionNotice}
      busy={busy}
      topInset={topInset}
      centerReadFeedback
      {...connection}
    />
  );
}
