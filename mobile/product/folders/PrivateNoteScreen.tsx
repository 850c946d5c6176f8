import { useEffect, useEffectEvent } from "react";
import { Keyboard, Pressable, ScrollView, StyleSheet, Text, TextInput, View } from "react-native";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import type { ImRecipient } from "../../../core/messages/recipient";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useProduct } from "../../ui/page/productContext";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { useSideBySide } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { useChatOrganization } from "./OrganizationProvider";
import { ConflictChoices, OrganizationStatus } from "./OrganizationStatus";
import { useOrganizationFriendNames } from "./useOrganizationFriendNames";

export interface PrivateNoteScreenProps {
  readonly target: ImRecipient;
  readonly originalTitle: string;
  readonly legacyRemark?: string | undefined;
}

const MAX_LABEL = 64;

/** The name that only this person sees for a friend or a group. */
export function PrivateNoteScreen({ target, originalTitle, legacyRemark }: PrivateNoteScreenProps) {
  const { session, snapshot, active, ready, back } = useProduct();
  const theme = useTheme();
  const { choose, rtl, rowDirection, textAlign } = useLocale();
  const state = useChatOrganization();
  const { store, organization, lookup, labels, noteDrafts, pending, writeBusy } = state;
  const key = organizationTargetKey(target);
  const isFriend = target.kind === "user";

  const { contactsRevision, recoveryRevision } = snapshot;
  const names = useOrganizationFriendNames(
    session,
    isFriend ? [target.id] : [],
    active && ready,
    `${contactsRevision}:${recoveryRevision}`,
  );
  const revision = organization?.revision;
  const ensureNote = useEffectEvent(() => store?.ensureNote(target, legacyRemark));
  // The key stands for the target; a newer version may be the first one there is.
  useEffect(() => {
    if (active && !names.loading) ensureNote();
  }, [active, key, store, revision, names.loading]);

  const draft = noteDrafts.get(key);
  const label = draft?.label ?? "";
  const isConflict =
    draft !== undefined && revision !== undefined && draft.baseRevision !== revision;
  const savedLabel = lookup?.noteLabel(target);
  const known = savedLabel ?? (legacyRemark ?? labels.get(key)?.legacyRemark ?? "").trim();
  const isChanged = draft !== undefined && label.trim() !== known;
  const canWrite = state.available && state.enabled && !pending && !writeBusy;
  const isEditable = active && canWrite && draft !== undefined && !isConflict;
  const shownName = state.originalTitle(target, originalTitle);

  const edit = (text: string) => store?.editNote(target, text);
  const save = () => {
    if (!draft || !isEditable || !isChanged) return;
    Keyboard.dismiss();
    const change = { type: "set-note", target, label } as const;
    void store?.submit(change, draft.baseRevision, digest.randomUuid(), key);
  };
  const sideBySide = useSideBySide();
  const caption = [styles.caption, { color: theme.secondary, textAlign }];
  return (
    <View style={s.screen}>
      <Header
        title="个人备注"
        back={back}
        right={
          <HeaderButton
            title={writeBusy ? choose("保存中…", "Saving…") : choose("保存", "Save")}
            disabled={!isEditable || !isChanged || label.length > MAX_LABEL}
            onPress={save}
          />
        }
      />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={s.listContent}>
        <OrganizationStatus />
        {isConflict && !pending ? (
          <ConflictChoices
            detail={choose("当前备注：{value0}。", "Current private name: {value0}.", {
              value0: savedLabel || choose("未设置", "Not set"),
            })}
            keep={() => store?.resolveNoteConflict(target, true)}
            replace={() => store?.resolveNoteConflict(target, false, legacyRemark)}
          />
        ) : null}
        <View style={s.form}>
          <View style={[styles.identity, sideBySide]}>
            <GlassMaterial tone="card" radius={18} />
            <Avatar
              name={shownName}
              size={60}
              readEnabled={active}
              {...(isFriend ? { userId: target.id } : { groupId: target.id })}
            />
            <View style={styles.names}>
              <Text numberOfLines={2} style={[styles.name, { color: theme.text, textAlign }]}>
                {shownName}
              </Text>
              <Text style={caption}>{choose("原始名称", "Original name")}</Text>
            </View>
          </View>
          <View style={styles.note}>
            <View style={[styles.captions, { flexDirection: rowDirection }]}>
              <Text style={caption}>{choose("备注名称", "Private name")}</Text>
              <Text style={caption}>{`${label.length}/${MAX_LABEL}`}</Text>
            </View>
            <View>
              <TextInput
                aria-label={choose("备注名称", "Private name")}
                value={label}
                onChangeText={edit}
                placeholder={shownName}
                placeholderTextColor={theme.secondary}
                maxLength={MAX_LABEL}
                editable={isEditable}
                autoComplete="off"
                autoCorrect={false}
                returnKeyType="done"
                onSubmitEditing={save}
                style={[
                  s.field,
                  {
                    textAlign,
                    color: theme.text,
                    backgroundColor: theme.surface,
                    borderColor: theme.line,
                    outlineColor: theme.accentText,
                  },
                  rtl ? styles.clearLeft : styles.clearRight,
                ]}
              />
              {label !== "" ? (
                <Pressable
                  role="button"
                  aria-label={choose("清空备注", "Clear private name")}
                  disabled={!isEditable}
                  onPress={() => edit("")}
                  style={[styles.clear, rtl ? { left: 2 } : { right: 2 }, !isEditable && s.dim]}
                >
                  <NativeIcon name="close" size={18} color={theme.secondary} />
                </Pressable>
              ) : null}
            </View>
            <Text style={caption}>
              {choose(
                "仅自己可见。清空并保存后恢复原名。",
                "Only visible to you. Clear and save to restore the original name.",
              )}
            </Text>
          </View>
          {isFriend && !state.hasOriginalTitle(target) ? (
            <View style={styles.note}>
              <Text aria-live="polite" style={caption}>
                {names.loading
                  ? choose("正在获取原名…", "Loading original name…")
                  : choose(
                      "原名暂不可用，可稍后重新获取。",
                      "Original name unavailable. Try again later.",
                    )}
              </Text>
              {names.failed ? (
                <Action
                  title="重新加载"
                  secondary
                  disabled={!ready || names.loading}
                  onPress={names.retry}
                />
              ) : null}
            </View>
          ) : null}
        </View>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  identity: { padding: 16, alignItems: "center", gap: 14 },
  names: { flex: 1, minWidth: 0, gap: 2 },
  name: { fontSize: 18, lineHeight: 25, fontWeight: "600" },
  note: { gap: 8 },
  captions: { justifyContent: "space-between" },
  caption: { fontSize: 14, lineHeight: 20 },
  /** Room for the button that clears the field. */
  clearLeft: { paddingLeft: 48 },
  clearRight: { paddingRight: 48 },
  clear: {
    position: "absolute",
    top: 2,
    width: 44,
    height: 44,
    alignItems: "center",
    justifyContent: "center",
  },
});
