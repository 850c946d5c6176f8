import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { FeedbackNotice } from "../../ui/feedback/FeedbackNotice";
import { Feedback } from "../../ui/feedback/feedback";
import { useTheme } from "../../ui/theme/ThemeContext";
import { useChatOrganization } from "./OrganizationProvider";

export interface OrganizationStatusProps {
  /** Only the warning that a change is unconfirmed, as it stands above all pages. */
  readonly compact?: boolean;
  readonly topInset?: number;
}

/** What the folders and private names have to report. */
export function OrganizationStatus({ compact = false, topInset = 0 }: OrganizationStatusProps) {
  return compact ? <PendingChange topInset={topInset} /> : <PageStatus />;
}

function PageStatus() {
  const { store, available, enabled, organization, loading, readError } = useChatOrganization();
  return (
    <>
      <Feedback readError={readError} />
      {readError || (enabled && !organization && !loading) ? (
        <Action
          title="重新加载"
          secondary
          disabled={!available || loading}
          onPress={() => void store?.refresh(true)}
        />
      ) : null}
    </>
  );
}

function PendingChange({ topInset }: { readonly topInset: number }) {
  const theme = useTheme();
  const { choose } = useLocale();
  const { store, available, pending, writeBusy } = useChatOrganization();
  if (pending?.status !== "unknown") return null;
  return (
    <View
      style={[
        styles.pending,
        topInset > 0 && { paddingTop: topInset, backgroundColor: theme.surface },
      ]}
    >
      <Feedback
        inlineNotice={choose(
          "上次分组或备注操作结果尚未确认，已保留原请求。核对完成前不能提交其他更改。",
          "The previous folder or name update is unconfirmed. Its original request is retained; check it before making another change.",
        )}
      />
      <Action
        title="核对上次操作"
        secondary
        disabled={!available || writeBusy}
        onPress={() => void store?.retryPending()}
      />
    </View>
  );
}

/** How the last change ended, whichever page the person has gone on to. */
export function OrganizationToast() {
  const { choose } = useLocale();
  const { store, pending, notice, mutationError } = useChatOrganization();
  const message =
    notice === "replayed"
      ? choose("上次保存已确认", "Previous save confirmed")
      : choose("保存成功", "Saved");
  return (
    <>
      <FeedbackNotice
        tone="success"
        message={notice && !pending ? message : undefined}
        onDismiss={() => store?.dismissNotice()}
      />
      <FeedbackNotice
        tone="error"
        message={mutationError}
        onDismiss={() => store?.dismissError()}
      />
    </>
  );
}

export interface ConflictChoicesProps {
  readonly detail: string;
  readonly keep: () => void;
  readonly replace: () => void;
}

/** Lets the person decide between their draft and what another device has saved. */
export function ConflictChoices({ detail, keep, replace }: ConflictChoicesProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  return (
    <View style={styles.conflict}>
      <Text style={[styles.warning, { color: theme.danger, textAlign }]}>
        {choose(
          "设置已在其他页面或设备更新。你的编辑仍然保留，请先核对：",
          "Settings changed on another page or device. Your draft is preserved. Review it first:",
        )}
      </Text>
      <Text style={[styles.detail, { color: theme.text, textAlign }]}>{detail}</Text>
      <Action title="保留我的编辑" secondary onPress={keep} />
      <Action title="使用服务器版本" secondary onPress={replace} />
    </View>
  );
}

const styles = StyleSheet.create({
  pending: { paddingHorizontal: 16, paddingBottom: 10, gap: 6 },
  conflict: { padding: 16, gap: 10 },
  warning: { fontSize: 14, lineHeight: 20, fontWeight: "600" },
  detail: { fontSize: 14, lineHeight: 20 },
});
