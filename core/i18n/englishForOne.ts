import type { TextValues } from "./localize";

/**
 * How an English text with a number reads when the number is one. The texts of the program stay as they are: they are
 * also the keys of all translations.
 */
export const englishForOne: Readonly<Record<string, { count: string; text: string }>> = {
  "{value0} messages": { count: "value0", text: "{value0} message" },
  "Forwarded {value0} messages": { count: "value0", text: "Forwarded {value0} message" },
  "Forwarded {value0} messages.": { count: "value0", text: "Forwarded {value0} message." },
  "Forwarded {value0} messages to {value1}.": {
    count: "value0",
    text: "Forwarded {value0} message to {value1}.",
  },
  "{value0} messages failed to forward: {value1}": {
    count: "value0",
    text: "{value0} message failed to forward: {value1}",
  },
  "{value0} messages could not be forwarded.": {
    count: "value0",
    text: "{value0} message could not be forwarded.",
  },
  "{value0} messages could not be deleted.": {
    count: "value0",
    text: "{value0} message could not be deleted.",
  },
  "Deleted {value0} messages": { count: "value0", text: "Deleted {value0} message" },
  "Delete {value0} selected messages?": { count: "value0", text: "Delete the selected message?" },
  "Found {value0} matches": { count: "value0", text: "Found {value0} match" },
  "Search covers {value0} loaded entries.": {
    count: "value0",
    text: "Search covers {value0} loaded entry.",
  },
  "Server version: “{value0}”, {value1} chats. Keeping your draft will replace that folder.": {
    count: "value1",
    text: "Server version: “{value0}”, {value1} chat. Keeping your draft will replace that folder.",
  },
  "Shared to {value0} chats; {value1} failed.": {
    count: "value0",
    text: "Shared to {value0} chat; {value1} failed.",
  },
  "Deleted {value0} chats from all your devices. Other participants keep their records.": {
    count: "value0",
    text: "Deleted {value0} chat from all your devices. Other participants keep their records.",
  },
  "{value0} unsent drafts. Send or clear your current text to restore one.": {
    count: "value0",
    text: "{value0} unsent draft. Send or clear your current text to restore it.",
  },
  "{value0} chats marked as read.": { count: "value0", text: "{value0} chat marked as read." },
  "{value0} chats updated. Retry the remaining chats.": {
    count: "value0",
    text: "{value0} chat updated. Retry the remaining chats.",
  },
  "Page {value0} of {value1} · {value2} operations": {
    count: "value2",
    text: "Page {value0} of {value1} · {value2} operation",
  },
  "Retry {value0} Unloaded Chats": { count: "value0", text: "Retry {value0} Unloaded Chat" },
  "{value0} chats": { count: "value0", text: "{value0} chat" },
  "{value0} members": { count: "value0", text: "{value0} member" },
  "{value0}, {value1} chats, {value2}": {
    count: "value1",
    text: "{value0}, {value1} chat, {value2}",
  },
};

export function countedEnglish(text: string, values: TextValues = {}): string {
  const forOne = Object.hasOwn(englishForOne, text) ? englishForOne[text] : undefined;
  return forOne && String(values[forOne.count]) === "1" ? forOne.text : text;
}
