import { useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { NavigationGlyph } from "../../ui/icons/NavigationGlyph";
import { useProduct } from "../../ui/page/productContext";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { EXIT_LABELS } from "./groupExitTexts";
import { type OpenGroupExit, openExitPage } from "./openExitPage";

/** The groups that the person has left or dismissed without knowing yet whether that worked. */
export function OpenExits({ scope }: { readonly scope: string }) {
  const theme = useTheme();
  const { choose } = useLocale();
  const { session, snapshot, active } = useProduct();
  const [pager, setPager] = useState({ scope, page: 0 });
  const live = session.snapshot;
  const isCurrent =
    snapshot.scope !== undefined &&
    snapshot.scope.scopeKey === live.scope?.scopeKey &&
    snapshot.generation === live.generation;
  const { page, pages, count, records } = openExitPage(
    isCurrent ? session.listGroupExitStates() : [],
    pager.scope === scope ? pager.page : 0,
  );
  if (records.length === 0) return null;
  return (
    <Section
      title={choose("待核对群操作", "Group Operations to Check")}
      literalTitle
      footer={choose(
        "当前服务器账号本次登录中保留的操作记录。打开群资料后核对原请求。",
        "Operation records retained for this account on this server during this sign-in. Open group info to check the original request.",
      )}
    >
      {records.map((record, index) => (
        <OpenExitRow key={record.request.clientOperationId} record={record} divided={index > 0} />
      ))}
      <Text aria-live="polite" style={[styles.page, { color: theme.secondary }]}>
        {choose(
          "第 {value0} / {value1} 页 · 共 {value2} 项",
          "Page {value0} of {value1} · {value2} operations",
          { value0: page + 1, value1: pages, value2: count },
        )}
      </Text>
      {pages > 1 ? (
        <>
          <Action
            title={choose("上一页", "Previous Page")}
            secondary
            disabled={!active || page === 0}
            onPress={() => setPager({ scope, page: page - 1 })}
          />
          <Action
            title={choose("下一页", "Next Page")}
            secondary
            disabled={!active || page === pages - 1}
            onPress={() => setPager({ scope, page: page + 1 })}
          />
        </>
      ) : null}
    </Section>
  );
}

const OUTCOMES: Readonly<Record<OpenGroupExit["state"], readonly [string, string]>> = {
  pending: ["仍在处理", "Still Processing"],
  uncertain: ["结果未知", "Result Unknown"],
  unconfirmed: ["结果待核对", "Result to Check"],
};

interface OpenExitRowProps {
  readonly record: OpenGroupExit;
  readonly divided: boolean;
}

function OpenExitRow({ record, divided }: OpenExitRowProps) {
  const theme = useTheme();
  const { choose, rtl, rowDirection, textAlign } = useLocale();
  const { active, push } = useProduct();
  const { action, groupId } = record.request;
  const secondary = [styles.detail, { color: theme.secondary, textAlign }];
  return (
    <Pressable
      role="button"
      disabled={!active}
      onPress={() => push({ kind: "group", groupId })}
      style={({ pressed }) => [
        styles.row,
        { flexDirection: rowDirection },
        divided && [s.rowDivider, { borderTopColor: theme.line }],
        pressed && s.dim,
      ]}
    >
      <View style={s.grow}>
        <Text style={[styles.title, { color: theme.text, textAlign }]}>
          {choose(...EXIT_LABELS[action])}
        </Text>
        <Text style={secondary}>{choose(...OUTCOMES[record.state])}</Text>
        <Text style={secondary}>{`${choose("群号：", "Group ID: ")}${groupId}`}</Text>
      </View>
      <NavigationGlyph
        name={rtl ? "chevron-left" : "chevron-right"}
        size={17}
        color={theme.secondary}
      />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { paddingHorizontal: 16, paddingVertical: 12, alignItems: "center", gap: 10 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: "500" },
  detail: { fontSize: 14, lineHeight: 20 },
  page: { padding: 12, fontSize: 13, lineHeight: 19, textAlign: "center" },
});
