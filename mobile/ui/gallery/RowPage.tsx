import { useState } from "react";
import { ScrollView, View } from "react-native";
import { Avatar } from "../Avatar";
import { Header } from "../Header";
import { HeaderButton } from "../HeaderButton";
import { IconBadge } from "../icons/IconBadge";
import { UnreadBadge } from "../icons/UnreadBadge";
import { ClientPrivacyLink } from "../links";
import { PreferenceSwitch } from "../PreferenceSwitch";
import { ProfileRow, Row } from "../Row";
import { Section } from "../Section";
import { s } from "../theme/styles";

const nothing = () => undefined;

export function RowPage() {
  const [sound, setSound] = useState(true);
  return (
    <View style={s.screen}>
      <Header
        title="通知"
        subtitle="已连接"
        back={nothing}
        translucent
        right={<HeaderButton title="保存" onPress={nothing} />}
      />
      <ScrollView contentContainerStyle={s.listContent}>
        <Section title="账号" footer="修改后，其他设备会在下次连接时更新。">
          <ProfileRow
            leading={<Avatar name="林夏" userId="anna" size={52} />}
            title="林夏"
            literalTitle
            subtitle="@linxia"
            literalSubtitle
            onPress={nothing}
          />
          <Row leading={<IconBadge name="bell" />} title="通知" value="已开启" onPress={nothing} />
          <Row
            leading={<IconBadge name="palette" />}
            title="声音"
            trailing={
              <PreferenceSwitch value={sound} onValueChange={setSound} accessibilityLabel="声音" />
            }
          />
          <Row
            leading={<IconBadge name="globe" />}
            title="锁定的开关"
            subtitle="正在保存"
            trailing={<PreferenceSwitch value busy accessibilityLabel="锁定的开关" />}
          />
          <Row
            leading={<IconBadge name="lock" />}
            title="不可用的开关"
            trailing={<PreferenceSwitch disabled accessibilityLabel="不可用的开关" />}
          />
          <ClientPrivacyLink settings />
        </Section>
        <Section title="语言">
          <Row title="跟随系统" selected onPress={nothing} />
          <Row title="简体中文" selected={false} onPress={nothing} />
          <Row title="English" literalTitle selected={false} onPress={nothing} />
        </Section>
        <Section title="更多">
          <Row
            title="一个很长的标题，用来检查在窄屏幕上是否会正确地换行而不会与右侧的内容重叠"
            literalTitle
            value="一个同样很长的值"
            onPress={nothing}
          />
          <Row
            leading={<Avatar name="Hikers" groupId="hikers" />}
            title="Weekend Hikers"
            literalTitle
            subtitle="The bus leaves at seven; bring water, a rain coat and something to eat for everyone, and tell me when you cannot come along this time."
            literalSubtitle
            trailing={<UnreadBadge count={12} />}
            onPress={nothing}
          />
          <Row title="不可用" subtitle="现在不能打开" disabled onPress={nothing} />
          <Row
            leading={<IconBadge name="logout" danger />}
            title="退出登录"
            danger
            onPress={nothing}
          />
        </Section>
      </ScrollView>
    </View>
  );
}
