import type { UserPresence } from "../../api/presenceRecords";
import type { AccountLanguage } from "../../kernel/languages";

/** Online, recently, last seen. */
const LABELS: Readonly<Record<AccountLanguage, readonly [string, string, string]>> = {
  "zh-CN": ["在线", "最近上线", "最后上线"],
  en: ["Online", "Last seen recently", "Last seen"],
  "zh-TW": ["在線", "最近上線", "最後上線"],
  ja: ["オンライン", "最近オンライン", "最終オンライン"],
  ko: ["온라인", "최근 접속", "마지막 접속"],
  th: ["ออนไลน์", "ออนไลน์เมื่อเร็ว ๆ นี้", "ออนไลน์ล่าสุด"],
  es: ["En línea", "Visto recientemente", "Última conexión"],
  pt: ["Online", "Visto recentemente", "Última conexão"],
  ar: ["متصل الآن", "شوهد مؤخرًا", "آخر ظهور"],
  fr: ["En ligne", "Vu récemment", "Dernière connexion"],
  de: ["Online", "Kürzlich gesehen", "Zuletzt online"],
  ru: ["В сети", "Недавно в сети", "Последний визит"],
  vi: ["Trực tuyến", "Truy cập gần đây", "Truy cập lần cuối"],
  id: ["Online", "Terakhir dilihat baru-baru ini", "Terakhir dilihat"],
};

/** What is shown below the name in a direct chat. */
export function presenceLabel(
  presence: UserPresence | undefined,
  language: AccountLanguage,
): string {
  if (!presence) return "";
  const [online, recently, lastSeen] = LABELS[language];
  if (presence.status === "online") return online;
  if (presence.status === "recently" || presence.lastSeenAtMs === null) return recently;
  const time = new Intl.DateTimeFormat(language, {
    month: "short",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
  });
  return `${lastSeen} ${time.format(presence.lastSeenAtMs)}`;
}
