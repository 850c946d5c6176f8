import { StyleSheet, View } from "react-native";
import { Feedback, type FeedbackProps } from "./feedback";

type FormNoticeProps = Pick<
  FeedbackProps,
  "inlineNotice" | "readError" | "onRetry" | "retryLabel" | "busy"
>;

/** A line of feedback among the fields of a form, in line with them. */
export function FormNotice(notice: FormNoticeProps) {
  if (!notice.inlineNotice && !notice.readError) return null;
  return (
    <View style={styles.line}>
      <Feedback {...notice} />
    </View>
  );
}

const styles = StyleSheet.create({
  /** Takes back the margins that feedback keeps where it stands alone. */
  line: { marginHorizontal: -20, marginTop: -10 },
});
