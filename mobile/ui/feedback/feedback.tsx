import { useLocale } from "../../i18n/LocaleContext";
import { FeedbackNotice } from "./FeedbackNotice";
import { ReadFeedback, type ReadFeedbackProps } from "./ReadFeedback";

export interface FeedbackProps extends Omit<ReadFeedbackProps, "message"> {
  readonly error?: string | undefined;
  readonly readError?: string | undefined;
  readonly inlineNotice?: string | undefined;
  readonly notice?: string | undefined;
  /** The notice stays until it is tapped or withdrawn. */
  readonly persistent?: boolean;
  readonly success?: boolean;
  /** They empty the text when its card goes: the same words are then told anew. */
  readonly setError?: ((error: "") => void) | undefined;
  readonly setNotice?: ((notice: "") => void) | undefined;
}

/**
 * All that a screen reports: what could not be read stands in line with a retry, the rest floats.
 * Takes the whole result of `useAction`.
 */
export function Feedback({
  error,
  readError,
  inlineNotice,
  notice,
  persistent = false,
  success = false,
  setError,
  setNotice,
  ...retry
}: FeedbackProps) {
  const { t } = useLocale();
  return (
    <>
      <ReadFeedback
        message={readError || inlineNotice}
        onRetry={retry.onRetry}
        busy={retry.busy}
        retryLabel={retry.retryLabel}
        topInset={retry.topInset}
        centerReadFeedback={retry.centerReadFeedback}
      />
      <FeedbackNotice tone="error" message={error && t(error)} onDismiss={() => setError?.("")} />
      <FeedbackNotice
        message={notice && t(notice)}
        tone={success ? "success" : "info"}
        onDismiss={() => setNotice?.("")}
        {...(persistent && { duration: 0 })}
      />
    </>
  );
}
