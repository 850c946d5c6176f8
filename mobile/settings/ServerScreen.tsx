import { ScrollView, View } from "react-native";
import type { SessionPhase } from "../../core/session/state/SessionSnapshot";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { IconBadge } from "../ui/icons/IconBadge";
import { useProduct } from "../ui/page/productContext";
import { PHASE_LABELS } from "../ui/page/texts";
import { useAction } from "../ui/page/useAction";
import { Row } from "../ui/Row";
import { Section } from "../ui/Section";
import { s } from "../ui/theme/styles";
import { ConnectionDiagnostics } from "./ConnectionDiagnostics";

const RECOVERABLE: ReadonlySet<SessionPhase> = new Set(["ready", "reconnecting", "syncing"]);

/** The server of the account, and how the connection to it is. */
export function ServerScreen() {
  const { api, instance, session, snapshot, back } = useProduct();
  const { t } = useLocale();
  const action = useAction();
  const recover = () =>
    void action.run(
      () => session.recoverConnection(),
      () => action.setNotice("已请求恢复连接，连接状态将继续更新。"),
    );
  return (
    <View style={s.screen}>
      <Header title="服务器信息" back={back} />
      <ScrollView contentContainerStyle={s.listContent}>
        <Section title="当前连接">
          <Row
            title="服务器名称"
            subtitle={instance.name}
            literalSubtitle
            leading={<IconBadge name="server" glass />}
          />
          <Row
            title="服务器地址"
            subtitle={api.serverOrigin}
            literalSubtitle
            leading={<IconBadge name="globe" glass />}
          />
          <Row
            title="注册策略"
            subtitle={instance.registration === "open" ? "开放注册" : "已关闭注册"}
            leading={<IconBadge name="user-plus" glass />}
          />
          <Row
            title="连接状态"
            subtitle={t(PHASE_LABELS[snapshot.phase])}
            literalSubtitle
            leading={<IconBadge name="shield" glass />}
          />
        </Section>
        <Section footer="此服务器拥有独立的账号、联系人、群组和消息。切换服务器需要先退出当前账号。">
          <Row
            title="检查连接"
            leading={<IconBadge name="server" glass />}
            disabled={!RECOVERABLE.has(snapshot.phase) || action.busy}
            onPress={recover}
          />
        </Section>
        <ConnectionDiagnostics
          session={session}
          generation={snapshot.generation}
          timing={snapshot.sdkInitialSyncTiming}
          recoveryTiming={snapshot.sessionRecoveryTiming}
        />
        <Feedback {...action} />
      </ScrollView>
    </View>
  );
}
