import { View } from "react-native";
import type { Tab } from "../ui/contracts";
import { Action, s, useTheme } from "../ui/controls";
import { MainHeader } from "../ui/MainHeader";
import { useProduct } from "../ui/productContext";

export function TabPlaceholder({ tab }: { readonly tab: Tab }) {
  const theme = useTheme();
  const { logout } = useProduct();
  return (
    <View style={[s.screen, { backgroundColor: theme.background }]}>
      <MainHeader title={tab === "contacts" ? "通讯录" : "设置"} />
      {tab === "settings" ? (
        <View style={s.form}>
          <Action title="退出登录" secondary danger onPress={() => void logout()} />
        </View>
      ) : null}
    </View>
  );
}
