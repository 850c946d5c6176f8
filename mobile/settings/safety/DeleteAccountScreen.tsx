import { useEffect, useEffectEvent, useState } from "react";
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from "react-native";
import type {
  DeletionProof,
  DeletionStatus,
  PublicSafetyPolicy,
} from "../../../core/api/safetyRecords";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import { againWhenBack } from "../../../core/session/comingBack";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { LineHeader } from "../../ui/LineHeader";
import { copyNativeDeletionReceipt } from "../../ui/links";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { DELETION_STATUS_LABELS, isUnknownRequest, mayHaveArrived } from "./deletionRequest";

const CONFIRMATION = "DELETE";

/** Of each account: whoever left the page before the answer came gets the receipt by asking again. */
const proofs = new Map<string | undefined, DeletionProof>();

/**
 * Asks the server to delete the account. Every attempt carries the same proof, by which the request is followed later,
 * also after the account is gone.
 */
export function DeleteAccountScreen() {
  const { api, session, snapshot, active } = useProduct();
  const account = snapshot.scope?.scopeKey;
  const { choose } = useLocale();
  const action = useAction();
  const [password, setPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  const [proof, setProof] = useState(() => proofs.get(account) ?? createProof());
  const [status, setStatus] = useState<DeletionStatus>();
  const [outcome, setOutcome] = useState<"unconfirmed" | "missing">();
  const [showsReceipt, setShowsReceipt] = useState(false);

  // What was typed or shown does not outlive the page's time in front.
  useEffect(() => {
    if (active) return;
    setPassword("");
    setShowsReceipt(false);
  }, [active]);

  const showReceipt = (record: DeletionStatus) => {
    setPassword("");
    setProof(({ secret }) => ({ id: record.id, secret }));
    setStatus(record);
    setOutcome(undefined);
  };
  const submit = () =>
    void action.run(async (signal) => {
      proofs.set(account, proof);
      try {
        const request = { ...proof, password, confirm: CONFIRMATION } as const;
        return await againWhenBack(session, undefined, () => api.safety.requestDeletion(request));
      } catch (failure) {
        if (!signal.aborted && mayHaveArrived(failure)) setOutcome("unconfirmed");
        throw failure;
      }
    }, showReceipt);
  const checkProgress = () => {
    const read = (signal: AbortSignal) => api.safety.deletionStatus(proof, signal);
    if (status) {
      void action.runRead(read, showReceipt);
      return;
    }
    void action.run(async (signal) => {
      try {
        return await read(signal);
      } catch (failure) {
        if (!signal.aborted && isUnknownRequest(failure)) setOutcome("missing");
        throw failure;
      }
    }, showReceipt);
  };

  const receipt = JSON.stringify({ server: api.serverOrigin, id: proof.id, secret: proof.secret });
  const copy = () =>
    void action.run(
      () => copyNativeDeletionReceipt(receipt),
      (isCopied) => {
        if (isCopied) {
          action.setNotice(
            choose("已复制查询凭证，请私下保存。", "Private receipt copied. Save it securely."),
          );
        } else {
          action.setError(
            choose("无法复制查询凭证，请重试。", "Could not copy the private receipt. Try again."),
          );
        }
      },
    );
  return (
    <View style={s.screen}>
      <LineHeader title={choose("删除账号", "Delete account")} literalTitle />
      <ScrollView
        contentContainerStyle={[s.listContent, styles.page]}
        keyboardShouldPersistTaps="handled"
      >
        {status ? (
          <>
            <Progress status={status} />
            <Action
              title={
                showsReceipt
                  ? choose("收起查询凭证", "Hide private receipt")
                  : choose("显示查询凭证", "Show private receipt")
              }
              secondary
              onPress={() => setShowsReceipt(!showsReceipt)}
            />
            {showsReceipt ? (
              <>
                <Action
                  title={choose("复制查询凭证", "Copy private receipt")}
                  secondary
                  disabled={action.busy}
                  onPress={copy}
                />
                <Note text={receipt} selectable />
              </>
            ) : null}
          </>
        ) : (
          <RequestForm
            password={password}
            setPassword={setPassword}
            confirmation={confirmation}
            setConfirmation={setConfirmation}
            busy={action.busy}
            blocked={outcome === "unconfirmed"}
            submit={submit}
          />
        )}
        <Feedback {...action} />
        {outcome === "unconfirmed" ? (
          <Note
            text={choose(
              "尚未收到回执，请先查询申请进度。",
              "The receipt has not arrived. Check the status of your request.",
            )}
          />
        ) : null}
        {outcome === "missing" ? (
          <Note
            text={choose(
              "未查到这份凭证对应的申请。可在此重新提交。",
              "No request was found with this receipt. You can submit this form again.",
            )}
          />
        ) : null}
        {status || outcome === "unconfirmed" ? (
          <Action
            title={choose("查询进度", "Check progress")}
            secondary
            disabled={action.busy}
            onPress={checkProgress}
          />
        ) : null}
      </ScrollView>
    </View>
  );
}

function createProof(): DeletionProof {
  const half = () => digest.randomUuid().replaceAll("-", "");
  return { id: digest.randomUuid(), secret: half() + half() };
}

interface RequestFormProps {
  readonly password: string;
  readonly setPassword: (text: string) => void;
  readonly confirmation: string;
  readonly setConfirmation: (text: string) => void;
  readonly busy: boolean;
  /** An earlier request may have arrived. */
  readonly blocked: boolean;
  readonly submit: () => void;
}

function RequestForm(props: RequestFormProps) {
  const { password, confirmation, busy } = props;
  const { api, snapshot, active } = useProduct();
  const { choose } = useLocale();
  const theme = useTheme();
  const rules = useAction();
  const [policy, setPolicy] = useState<PublicSafetyPolicy>();
  const read = () => void rules.runRead((signal) => api.safety.policy(signal), setPolicy);
  const readAnew = useEffectEvent(() => {
    setPolicy(undefined);
    read();
  });
  const { generation } = snapshot;
  // Again for every sign-in and whenever the page comes to the front.
  useEffect(() => {
    if (active) readAnew();
  }, [active, api, generation]);

  // Nobody expects a request that goes out an hour later.
  const isAway = snapshot.phase === "reconnecting";
  const published = policy?.policy;
  return (
    <>
      <Note
        text={choose(
          "申请删除当前服务器的账号及关联数据。开始处理后会停用账号并退出设备；提交申请不代表数据已删除。管理员核实聊天、媒体、推送与备份清理后反馈结果。此操作不可恢复。",
          "Request deletion of this server account and associated data. Processing disables the account and signs devices out. Submitting a request does not mean data is already deleted. The administrator confirms chat, media, push and backup handling. Deletion is irreversible.",
        )}
      />
      <Feedback {...rules} onRetry={read} retryLabel={choose("重新加载", "Reload")} />
      {!policy && !rules.readError ? (
        <ActivityIndicator
          color={theme.secondary}
          aria-label={choose("正在读取规则与隐私政策", "Loading terms and privacy policy")}
        />
      ) : null}
      {policy ? (
        <Note
          selectable
          text={
            published
              ? [
                  published.deletionInstructions,
                  published.retention,
                  published.contactEmail,
                  published.deletionUrl,
                ].join("\n")
              : choose(
                  "服务器尚未发布删除时限和保留说明，请先联系管理员核实。",
                  "This server has not published deletion timing or retention details. Contact its administrator before proceeding.",
                )
          }
        />
      ) : null}
      <Field
        label={choose("当前密码", "Current password")}
        value={password}
        onChangeText={props.setPassword}
        secureTextEntry
        autoCapitalize="none"
        autoComplete="current-password"
        maxLength={128}
        editable={!busy}
      />
      <Field
        label={choose("输入 DELETE 确认", "Type DELETE to confirm")}
        value={confirmation}
        onChangeText={props.setConfirmation}
        autoCapitalize="characters"
        editable={!busy}
      />
      <Action
        title={choose("提交删除申请", "Request account deletion")}
        danger
        disabled={
          busy ||
          isAway ||
          props.blocked ||
          rules.busy ||
          password === "" ||
          confirmation !== CONFIRMATION
        }
        onPress={props.submit}
      />
    </>
  );
}

function Progress({ status }: { readonly status: DeletionStatus }) {
  const { choose, language, textAlign } = useLocale();
  const theme = useTheme();
  return (
    <>
      <Text role="heading" aria-level={2} style={[styles.title, { color: theme.text, textAlign }]}>
        {renderLocalizedText(DELETION_STATUS_LABELS[status.status], language)}
      </Text>
      {status.response ? <Note text={status.response} selectable /> : null}
      <Note
        text={choose(
          "退出后可在网页查询进度。请私下保存查询凭证，不要发送给他人。",
          "Use your private receipt to check progress on the website after sign-out. Save it securely and do not share it.",
        )}
      />
    </>
  );
}

function Note({
  text,
  selectable = false,
}: {
  readonly text: string;
  readonly selectable?: boolean;
}) {
  const { textAlign } = useLocale();
  const theme = useTheme();
  return (
    <Text selectable={selectable} style={[styles.note, { color: theme.secondary, textAlign }]}>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  page: { paddingHorizontal: 20, paddingTop: 20, gap: 16 },
  title: { fontSize: 20, lineHeight: 28, fontWeight: "600" },
  note: { fontSize: 14, lineHeight: 21 },
});
