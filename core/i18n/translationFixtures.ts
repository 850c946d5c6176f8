/** Translations that must stand letter for letter, by English text and language. */
export const fixedTranslations: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  " (Reference: {value0})": {
    "zh-TW": "（診斷編號：{value0}）",
    ja: "（照会番号：{value0}）",
    fr: " (Référence : {value0})",
  },
  "When disabled, others only see recently online": {
    ja: "オフにすると、他の人には「最近オンライン」と表示されます",
    de: "Ausgeschaltet sehen andere nur „kürzlich online“",
  },
  "Block user?": {
    "zh-TW": "封鎖使用者？",
    fr: "Bloquer l’utilisateur ?",
  },
  "Group ID": {
    "zh-TW": "群組 ID",
  },
  "This is your own QR code.": {
    "zh-TW": "這是你自己的 QR 碼。",
  },
  "Delete this message?": {
    "zh-TW": "刪除這則訊息？",
  },
  "Welcome to Pelio Chat": {
    "zh-TW": "歡迎使用 Pelio Chat",
    ja: "Pelio Chatへようこそ",
  },
  "the selected duration": {
    fr: "la durée choisie",
    de: "die gewählte Dauer",
  },
  "Files must be no larger than {value0} MiB.": {
    "zh-TW": "檔案大小須在 {value0} MiB 以內。",
    de: "Dateien dürfen nicht größer als {value0} MiB sein.",
  },
  "Use Sign Out to end this session.": {
    "zh-TW": "請使用「登出」結束此工作階段。",
    de: "Verwende „Abmelden“, um diese Sitzung zu beenden.",
  },
  "Choose New folder from the + menu.": {
    "zh-TW": "從 + 選單選擇「新建分組」。",
    de: "Im Menü + „Neuer Ordner“ wählen.",
  },
  "Allow “{value0}” to join “{value1}”? This decision applies only to this request.": {
    ja: "「{value0}」の「{value1}」への参加を許可しますか？この決定は今回の申請のみに適用されます。",
    fr: "Autoriser « {value0} » à rejoindre « {value1} » ? Cette décision concerne uniquement cette demande.",
  },
  "Reject “{value0}” from “{value1}”? This decision applies only to this request.": {
    "zh-TW": "拒絕「{value0}」加入「{value1}」？此決定僅適用於本次申請。",
    de: "Beitritt von „{value0}“ zu „{value1}“ ablehnen? Gilt nur für diese Anfrage.",
  },
  "Request to join “{value0}”? The owner or an admin must approve your request before you can participate.":
    {
      "zh-TW": "申請加入「{value0}」？須經群主或管理員核准後才能參與。",
      fr: "Demander à rejoindre « {value0} » ? Le propriétaire ou un administrateur doit approuver avant votre participation.",
    },
  "Muted until {value0}": {
    ja: "{value0} まで発言制限",
    ko: "{value0}까지 발언 제한",
    de: "Schreibsperre bis {value0}",
  },
  "Members: {value0}{value1}": {
    fr: "Membres : {value0}{value1}",
  },
  "Scan with Pelio Chat to find me on “{value0}”.": {
    "zh-TW": "使用 Pelio Chat 掃描，在「{value0}」中找到我。",
    fr: "Scannez avec Pelio Chat pour me trouver sur « {value0} ».",
  },
  Default: {
    de: "Standard",
  },
  Dismissed: {
    "zh-TW": "已解散",
  },
  "Keep editing": {
    "zh-TW": "繼續編輯",
  },
  "Join Rule": {
    "zh-TW": "入群方式",
    ja: "参加ルール",
    ko: "가입 규칙",
    fr: "Règle d’adhésion",
    de: "Beitrittsregel",
  },
  "Join rules": {
    "zh-TW": "入群方式",
    ja: "参加ルール",
    ko: "가입 규칙",
    fr: "Règles d’adhésion",
    de: "Beitrittsregeln",
  },
  "You can update Pelio Chat on {store}.": {
    "zh-TW": "你可以在 {store} 更新櫟聊。",
  },
  "Go to {store}": {
    ja: "{store}を開く",
    de: "{store} öffnen",
  },
  "This is not a valid Pelio Chat contact or group QR code.": {
    ja: "有効な Pelio Chat の連絡先・グループ QR コードではありません。",
    th: "นี่ไม่ใช่คิวอาร์โค้ดผู้ติดต่อหรือกลุ่ม Pelio Chat ที่ถูกต้อง",
  },
  "Forwarded {value0} messages to {value1}.": {
    ja: "{value1} に {value0} 件のメッセージを転送しました。",
    ko: "{value1}님에게 메시지 {value0}개를 전달했습니다.",
  },
  "System settings could not open. Find Pelio Chat in your device settings and check Notifications. (MOBILE-NOT-P03)":
    {
      "zh-TW": "無法開啟系統設定。請在裝置設定中找到 Pelio Chat 並檢查通知。（MOBILE-NOT-P03）",
      ja: "システム設定を開けません。デバイス設定で Pelio Chat を探し、通知を確認してください。(MOBILE-NOT-P03)",
    },
};
