import { useEffect, useEffectEvent } from "react";
import { ScrollView, View } from "react-native";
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
import { AccountHead } from "./account/AccountHead";
import { ServerRow } from "./ServerRow";
import { useConfirmLogout } from "./useConfirmLogout";

/** The signed-in account: who it is, where it is, and the way out. */
export function AccountScreen() {
  const { api, instance, user, snapshot, ready, active, push, back, updateUser } = useProduct();
  const { t } = useLocale();
  const action = useAction();
  const confirmLogout = useConfirmLogout();
  const read = () => void action.runRead((signal) => api.me(signal), updateUser);
  const readAgain = useEffectEvent(read);
  // Read again whenever the page comes to the front.
  useEffect(() => {
    if (active && ready) readAgain();
  }, [active, ready]);
  return (
    <View style={s.screen}>
      <Header title="我的账号" back={back} />
      <ScrollView contentContainerStyle={s.listContent}>
        <AccountHead user={user} />
        <Feedback {...action} onRetry={read} retryLabel="重新加载" />
        <Section title="账号资料">
          <Row
            title="编辑资料"
            leading={<IconBadge name="edit" glass />}
            onPress={() => push({ kind: "profile" })}
          />
        </Section>
        <Section title="服务器">
          <ServerRow name={instance.name} address={api.serverOrigin} push={push} />
          <Row
            title="连接状态"
            subtitle={t(PHASE_LABELS[snapshot.phase])}
            literalSubtitle
            leading={<IconBadge name="shield" glass />}
          />
        </Section>
        <Section footer="账号、联系人和消息属于当前服务器。退出后才能切换服务器。">
          <Row
            title="退出登录"
            danger
            leading={<IconBadge name="logout" danger glass />}
            onPress={confirmLogout}
          />
        </Section>
      </ScrollView>
    </View>
  );
}
