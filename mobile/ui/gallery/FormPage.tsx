import { useState } from "react";
import { ScrollView, View } from "react-native";
import { Action } from "../Action";
import { Empty } from "../Empty";
import { Field } from "../Field";
import { Feedback } from "../feedback/feedback";
import { Header } from "../Header";
import { ClientPrivacyLink } from "../links";
import { SearchField } from "../lists/SearchField";
import { SegmentedControl } from "../SegmentedControl";
import { s } from "../theme/styles";

const nothing = () => undefined;

export function FormPage() {
  const [search, setSearch] = useState("");
  const [mode, setMode] = useState("login");
  const [name, setName] = useState("linxia");
  return (
    <View style={s.screen}>
      <Header title="登录" subtitle="chat.example.org" literalSubtitle large />
      <ScrollView contentContainerStyle={s.listContent}>
        <SearchField value={search} onChangeText={setSearch} onSearch={nothing} />
        <SegmentedControl
          value={mode}
          onChange={setMode}
          options={[
            { value: "login", label: "登录" },
            { value: "register", label: "注册" },
            { value: "more", label: "更多", disabled: true },
          ]}
        />
        <View style={s.form}>
          <Field label="用户名" value={name} onChangeText={setName} />
          <Field label="密码" placeholder="请输入密码" secureTextEntry />
          <Field label="备注" placeholder="备注" multiline numberOfLines={3} />
          <Action title="登录" onPress={nothing} />
          <Action title="登录" disabled onPress={nothing} />
          <Action title="取消" secondary onPress={nothing} />
          <Action title="删除" danger onPress={nothing} />
          <Action title="退出登录" danger secondary onPress={nothing} />
          <ClientPrivacyLink />
        </View>
        <Feedback readError="连接失败" onRetry={nothing} />
        <Empty title="暂无聊天" detail="连接失败" />
        <Empty title="暂无聊天" icon="group" neutral={false} />
      </ScrollView>
    </View>
  );
}
