import { useEffect, useState } from "react";
import { Alert } from "react-native";
import { localize } from "../../../core/i18n/localize";
import { withDeadline } from "../../../core/kernel/deadline";
import type { AccountLanguage } from "../../../core/kernel/languages";
import { appState } from "../../../platform/appState";
import { secureStore } from "../../../platform/secureStore";
import { useLocale } from "../../i18n/LocaleContext";
import { IconBadge } from "../../ui/icons/IconBadge";
import { useLatest } from "../../ui/page/useLatest";
import { Row } from "../../ui/Row";
import { createStoreUpdateCheck, type UpdateOutcome } from "./storeUpdateCheck";
import { availableStoreVersion, openUpdateStore, updateStore } from "./updateStore";

const OFFER_KEY = "velmarAppStoreUpdateOffer";
const STORE_TIMEOUT_MS = 12_000;
const START_DELAY_MS = 1500;

const { check } = createStoreUpdateCheck(
  () => withDeadline(availableStoreVersion, { timeoutMs: STORE_TIMEOUT_MS }),
  appState.isActive,
  {
    async read() {
      const text = await secureStore.get(OFFER_KEY);
      return text ? JSON.parse(text) : undefined;
    },
    save: (offer) => secureStore.set(OFFER_KEY, JSON.stringify(offer)),
  },
);

/** Draws nothing: looks for a newer version some time after the app comes to the front. */
export function StartupStoreUpdate() {
  const { language } = useLocale();
  const latest = useLatest(language);
  useEffect(() => {
    if (!updateStore) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = (active: boolean) => {
      clearTimeout(timer);
      if (!active) return;
      timer = setTimeout(
        () => void check("automatic", (outcome) => presentOutcome(outcome, latest.current)),
        START_DELAY_MS,
      );
    };
    wait(appState.isActive());
    const unsubscribe = appState.subscribe(wait);
    return () => {
      clearTimeout(timer);
      unsubscribe();
    };
  }, [latest]);
  return null;
}

/** Asks for a newer version; undefined in builds that come without a store. */
export function StoreUpdateSettingsRow() {
  const { language, choose } = useLocale();
  const [running, setRunning] = useState(false);
  if (!updateStore) return null;
  const ask = async () => {
    setRunning(true);
    await check("manual", (outcome) => presentOutcome(outcome, language));
    setRunning(false);
  };
  return (
    <Row
      title={
        running
          ? choose("正在检查更新…", "Checking for updates…")
          : choose("检查更新", "Check for updates")
      }
      literalTitle
      leading={<IconBadge name="globe" glass />}
      disabled={running}
      onPress={() => void ask()}
    />
  );
}

function presentOutcome(outcome: UpdateOutcome, language: AccountLanguage): void {
  if (!updateStore) return;
  const store = updateStore;
  const text = (zh: string, en: string) => localize(zh, en, language, { store });
  const checkTitle = text("检查更新", "Check for updates");
  if (outcome === "current") {
    Alert.alert(checkTitle, text("已是最新版本", "You’re up to date."));
    return;
  }
  if (outcome === "unavailable") {
    const message = text(
      "暂时无法从 {store} 检查更新，请稍后重试。",
      "Could not check {store} for updates. Try again later.",
    );
    Alert.alert(checkTitle, message);
    return;
  }
  const open = () => {
    openUpdateStore().catch(() => Alert.alert(text("无法打开 {store}", "Could not open {store}")));
  };
  Alert.alert(
    text("发现新版本", "Update available"),
    store === "Google Play"
      ? text("你可以在 {store} 更新栎聊。", "You can update Pelio Chat on {store}.")
      : outcome.version,
    [
      { text: text("稍后", "Later"), style: "cancel" },
      { text: text("前往 {store}", "Go to {store}"), onPress: open },
    ],
    { cancelable: true },
  );
}
