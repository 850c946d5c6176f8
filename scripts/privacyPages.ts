import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { localize } from "../core/i18n/localize";
import { isRtlLanguage, LANGUAGES } from "../core/kernel/languages";

/** What the client privacy notice says, as headings and paragraphs. */
const TEXTS = [
  ["h1", "客户端隐私说明", "Client privacy notice"],
  ["h2", "应用在此设备上保留的内容", "What the app keeps on this device"],
  [
    "p",
    "你用过的服务器、你的设置、你从列表中移除的好友和申请，以及尚未发送的消息。只有在你要求时，才会保留密码和登录信息。",
    "The servers you have used, your settings, the friends and requests you have removed from your lists, and messages that are not sent yet. Your password and your sign-in are kept only if you ask for it.",
  ],
  [
    "p",
    "聊天中的照片，最多 64 MB，以便立即显示。这些照片不加密，会在你退出登录时移除。",
    "The pictures of your chats, up to 64 MB, so that they show at once. They are not encrypted, and are removed when you sign out.",
  ],
  [
    "p",
    "消息、密码和登录信息会先加密再保存。如需移除全部内容，请清除应用的数据；在浏览器中则清除此网站的数据。",
    "Messages, passwords and sign-ins are encrypted before they are stored. To remove everything, clear the app’s data, or in a browser the data of this site.",
  ],
  ["h2", "应用发送的内容", "What the app sends"],
  [
    "p",
    "你的名称、头像，以及你撰写或发送的一切，只会发到你选择的服务器，不会发给其他任何人。该服务器的管理者可以读取这些内容。",
    "Your name, your picture and whatever you write or send go to the server that you have chosen, and to nobody else. Whoever runs that server can read it.",
  ],
  [
    "p",
    "该服务器也会知道你何时在线，以及连接和发送花了多长时间。没有广告，也没有跟踪。",
    "That server also learns when you are online, and how long connecting and sending take. There is no advertising and no tracking.",
  ],
] as const;

/** Writes the notice in every language beside a built page: the app's link leads there. */
export async function writePrivacyPages(webDir: string): Promise<void> {
  const folder = join(webDir, "client-privacy");
  await mkdir(folder);
  for (const { id } of LANGUAGES) await writeFile(join(folder, `${id}.html`), privacyPage(id));
}

export function privacyPage(language: string): string {
  const lines = TEXTS.map(([tag, zh, en]) => `<${tag}>${localize(zh, en, language)}</${tag}>`);
  return `<!DOCTYPE html>
<html lang="${language}" dir="${isRtlLanguage(language) ? "rtl" : "ltr"}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<title>${localize("客户端隐私说明", "Client privacy notice", language)} · Pelio Chat</title>
<style>
body { margin: 0 auto; padding: 24px 20px 48px; max-width: 34em; font: 16px/1.6 system-ui, sans-serif; color: #161616; background: #f7f3ee; }
h1 { font-size: 1.5em; line-height: 1.3 }
h2 { margin-top: 1.8em; font-size: 1.1em }
@media (prefers-color-scheme: dark) { body { color: #f9f9f9; background: #080605 } }
</style>
</head>
<body>
<main>
${lines.join("\n")}
</main>
</body>
</html>
`;
}
