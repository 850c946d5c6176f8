import { Pressable, StyleSheet, Text, View } from "react-native";
import type { RecentServer } from "../../core/kernel/recentServers";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import type { RecentServerView } from "./account/RecentServerHistory";

export interface RecentServerListProps {
  readonly view: RecentServerView;
  readonly disabled: boolean;
  readonly onChoose: (server: RecentServer) => void;
  readonly onRemove: (server: RecentServer) => void;
  readonly onRetrySave: () => void;
}

export function RecentServerList({ view, onRetrySave, ...row }: RecentServerListProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const secondary = [styles.note, { color: theme.secondary, textAlign }];
  if (view.loading) {
    return (
      <Text aria-live="polite" style={secondary}>
        {choose("正在读取最近服务器…", "Loading recent servers…")}
      </Text>
    );
  }
  const isEmpty = view.servers.length === 0;
  if (isEmpty && !view.issue) return null;
  return (
    <View style={styles.list}>
      {view.issue ? <Issue issue={view.issue} /> : null}
      {view.issue === "write-failed" ? (
        <Action
          secondary
          title={choose("重试保存", "Retry Saving")}
          disabled={row.disabled}
          onPress={onRetrySave}
        />
      ) : null}
      {isEmpty ? null : (
        <>
          <Text
            role="heading"
            aria-level={2}
            style={[styles.heading, { color: theme.text, textAlign }]}
          >
            {choose("最近连接", "Recent Servers")}
          </Text>
          <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
            {view.servers.map((server, index) => (
              <ServerRow key={server.serverOrigin} server={server} divided={index > 0} {...row} />
            ))}
          </View>
          <Text style={secondary}>
            {choose(
              "点选地址后，点击继续重新检测服务器。",
              "Select an address, then continue to check the server.",
            )}
          </Text>
        </>
      )}
    </View>
  );
}

function Issue({ issue }: { readonly issue: NonNullable<RecentServerView["issue"]> }) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  return (
    <Text role="alert" style={[styles.note, { color: theme.danger, textAlign }]}>
      {issue === "read-failed"
        ? choose(
            "最近记录无法读取，之前的服务器身份无法核对。你仍可输入地址重新检测。",
            "Recent servers could not be read, so their previous identities cannot be checked. You can still enter an address and check it again.",
          )
        : choose(
            "最近服务器更改未保存，重启后可能恢复旧列表。请重试保存。",
            "Recent server changes were not saved. The old list may return after restart. Retry saving.",
          )}
    </Text>
  );
}

interface ServerRowProps extends Pick<RecentServerListProps, "disabled" | "onChoose" | "onRemove"> {
  readonly server: RecentServer;
  readonly divided: boolean;
}

function ServerRow({ server, divided, disabled, onChoose, onRemove }: ServerRowProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const { name, serverOrigin } = server;
  const values = { value0: serverOrigin };
  const dimmed = ({ pressed }: { pressed: boolean }) => (pressed || disabled) && s.dim;
  return (
    <View
      style={[
        styles.row,
        { flexDirection: rowDirection },
        divided && { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: theme.line },
      ]}
    >
      <Pressable
        role="button"
        aria-label={choose("填入服务器地址 {value0}", "Fill server address {value0}", values)}
        disabled={disabled}
        onPress={() => onChoose(server)}
        style={(state) => [styles.fill, { flexDirection: rowDirection }, dimmed(state)]}
      >
        <NativeIcon name="globe" color={theme.secondary} />
        <View style={s.grow}>
          <Text numberOfLines={1} style={[styles.name, { color: theme.text, textAlign }]}>
            {name}
          </Text>
          <Text numberOfLines={2} style={[styles.origin, { color: theme.secondary, textAlign }]}>
            {serverOrigin}
          </Text>
          {serverOrigin.startsWith("http://") ? (
            <Text style={[styles.origin, { color: theme.secondary, textAlign }]}>
              {choose("HTTP · 仅开发环境", "HTTP · Development Only")}
            </Text>
          ) : null}
        </View>
      </Pressable>
      <Pressable
        role="button"
        aria-label={choose("移除最近服务器 {value0}", "Remove recent server {value0}", values)}
        disabled={disabled}
        onPress={() => onRemove(server)}
        style={(state) => [styles.remove, dimmed(state)]}
      >
        <NativeIcon name="close" size={18} color={theme.secondary} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12 },
  heading: { fontSize: 17, lineHeight: 24, fontWeight: "600" },
  note: { fontSize: 13, lineHeight: 19 },
  card: { borderWidth: StyleSheet.hairlineWidth, borderRadius: 20, overflow: "hidden" },
  row: { alignItems: "stretch" },
  fill: {
    flex: 1,
    minWidth: 0,
    minHeight: 68,
    alignItems: "center",
    gap: 14,
    paddingHorizontal: 16,
    paddingVertical: 10,
  },
  name: { fontSize: 16, lineHeight: 22 },
  origin: { fontSize: 13, lineHeight: 19 },
  remove: { minWidth: 52, minHeight: 44, alignItems: "center", justifyContent: "center" },
});
