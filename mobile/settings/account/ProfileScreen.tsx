import { useEffect, useEffectEvent, useState } from "react";
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from "react-native";
import type { AccountProfile } from "../../../core/api/accountRecords";
import type { User } from "../../../core/kernel/signInRecords";
import { againWhenBack } from "../../../core/session/comingBack";
import { nativeProfilePreview } from "../../../core/social/workflows/ProfilePreviewCache";
import { readNativeAccountProfile } from "../../../core/social/workflows/profilePreviews";
import { avatarBase64, chooseNativeMedia, disposeSelection } from "../../chat/media/nativeMedia";
import { useLocale } from "../../i18n/LocaleContext";
import { canAccessAccountSettings } from "../../shell/account/accountAccess";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { usePrompt } from "../../ui/feedback/prompt";
import { IconBadge } from "../../ui/icons/IconBadge";
import { LineHeader } from "../../ui/LineHeader";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { AccountHead } from "./AccountHead";
import {
  canSaveProfile,
  displayNameAfterRead,
  isProfileRefusal,
  type UnconfirmedChange,
} from "./profileEditing";

const MAX_NAME_LENGTH = 64;

/** A photo takes a while, and goes on when the page is left. Choosing a newer one ends it. */
let newest = new AbortController();

function newestPhoto(): AbortSignal {
  newest.abort();
  newest = new AbortController();
  return newest.signal;
}

/** The account's photo and display name. What the server has not confirmed is read again before anything else. */
export function ProfileScreen() {
  const { api, session, snapshot, user, updateUser, active } = useProduct();
  const { choose, t, textAlign } = useLocale();
  const theme = useTheme();
  const prompt = usePrompt();
  const isReachable = canAccessAccountSettings(snapshot);
  const action = useAction(isReachable ? "signed-in" : "unavailable");
  const [known, setKnown] = useState<AccountProfile>(
    () => nativeProfilePreview(session).profile ?? { user },
  );
  const [displayName, setDisplayName] = useState(user.displayName);
  const [username, setUsername] = useState(user.username);
  const [unconfirmed, setUnconfirmed] = useState<UnconfirmedChange>();
  const [readGeneration, setReadGeneration] = useState<number>();
  const { generation } = snapshot;
  const isCurrent = readGeneration === generation;
  const isEditable = isReachable && isCurrent && !unconfirmed && !action.busy;

  const read = () =>
    void action.runRead(
      () => readNativeAccountProfile(api, session),
      (profile) => {
        setDisplayName((typed) => displayNameAfterRead(typed, known, profile, unconfirmed));
        setUsername((profile.pending ?? profile.user).username);
        setKnown(profile);
        updateUser(profile.user);
        setReadGeneration(generation);
        setUnconfirmed(undefined);
      },
    );
  const readWhenDue = useEffectEvent(read);
  useEffect(() => {
    if (active && isReachable && !isCurrent) readWhenDue();
  }, [active, isReachable, isCurrent]);

  const confirmed = async (kind: UnconfirmedChange, change: () => Promise<User>) => {
    setUnconfirmed(kind);
    try {
      const changed = await againWhenBack(session, undefined, change);
      updateUser(changed);
      setUnconfirmed(undefined);
      return changed;
    } catch (failure) {
      if (isProfileRefusal(failure)) setUnconfirmed(undefined);
      throw failure;
    }
  };
  const takePhotoResult = (changed: User | undefined) => {
    // Else a name that is only typed would seem to be saved as well.
    if (displayName === changed?.displayName) action.setNotice("已保存。");
  };
  const changePhoto = () =>
    void action.run(async (signal) => {
      const photo = await chooseNativeMedia("image");
      if (!photo) return undefined;
      try {
        if (signal.aborted) return undefined;
        const contentBase64 = await avatarBase64(photo);
        const newer = newestPhoto();
        return await confirmed("avatar", () => api.updateAvatar({ contentBase64 }, newer));
      } finally {
        await disposeSelection(photo);
      }
    }, takePhotoResult);
  const removePhoto = () =>
    prompt(t("移除头像"), t("移除当前头像？"), [
      { text: t("取消"), style: "cancel" },
      {
        text: t("移除头像"),
        style: "destructive",
        onPress: () =>
          void action.run(() => {
            const newer = newestPhoto();
            return confirmed("avatar", () => api.removeAvatar(newer));
          }, takePhotoResult),
      },
    ]);

  const input = { username, displayName };
  const canSave = isEditable && canSaveProfile(input, user, known);
  const save = () => {
    if (!canSave) return;
    void action.run(
      () => confirmed("profile", () => api.updateProfile(input)),
      (saved) => {
        const profile: AccountProfile = { user: saved };
        setKnown(profile);
        nativeProfilePreview(session).profile = profile;
        action.setNotice("已保存。");
      },
    );
  };

  const isSending = (kind: UnconfirmedChange) => action.busy && unconfirmed === kind;
  const note = { color: theme.secondary, textAlign };
  return (
    <View style={s.screen}>
      <LineHeader title="编辑资料" />
      <ScrollView
        contentContainerStyle={s.listContent}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
      >
        <AccountHead user={user} />
        <Feedback {...action} success onRetry={read} retryLabel="重新加载" />
        {unconfirmed && !action.busy ? (
          <Section
            footer={choose(
              "上次操作结果尚未确认。重新读取当前资料后再继续。",
              "The last result is unconfirmed. Reload your profile before continuing.",
            )}
          >
            <Row title="重新加载" leading={<IconBadge name="info" glass />} onPress={read} />
          </Section>
        ) : null}
        <Section>
          <Row
            title={choose("更换头像", "Change Photo")}
            literalTitle
            leading={<IconBadge name="image" glass />}
            trailing={
              isSending("avatar") ? <ActivityIndicator color={theme.secondary} /> : undefined
            }
            disabled={!isEditable}
            onPress={changePhoto}
          />
          {user.avatarVersion !== undefined ? (
            <Row
              title="移除头像"
              danger
              leading={<IconBadge name="close" danger glass />}
              disabled={!isEditable}
              onPress={removePhoto}
            />
          ) : null}
        </Section>
        <View style={styles.form}>
          <Field
            label={api.supportsNicknameLogin ? "昵称" : "用户名称"}
            value={displayName}
            onChangeText={setDisplayName}
            onSubmitEditing={save}
            maxLength={MAX_NAME_LENGTH}
            editable={isEditable && !known.pending}
          />
          <Field label="用户名" value={`@${username}`} editable={false} />
          <Text style={[styles.note, note]}>
            {api.supportsNicknameLogin
              ? t("昵称可用于登录。请选择本服务器尚未使用的昵称。")
              : choose(
                  "用户名是唯一标识，不可修改。用户名称可以自由修改。",
                  "Your username is a fixed unique identifier. You can change your display name.",
                )}
          </Text>
          {known.pending ? (
            <Text style={[styles.note, note]}>
              {choose(
                "资料仍在同步。只能使用原来的内容继续完成。",
                "Profile update is pending. Continue using the original values.",
              )}
            </Text>
          ) : null}
          <Action
            title={
              known.pending ? choose("继续完成资料更新", "Complete Pending Update") : t("保存")
            }
            disabled={!canSave}
            working={isSending("profile")}
            onPress={save}
          />
        </View>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  form: { marginTop: 20, marginHorizontal: 20, gap: 16 },
  note: { fontSize: 13, lineHeight: 19 },
});
