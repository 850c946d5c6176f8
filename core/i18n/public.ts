export { productErrorMessage } from "./failureTexts";
export { type Locale, localeOf } from "./locale";
export { type LocalizedText, localize, type TextValues } from "./localize";
export {
  bilingual,
  renderLocalizedText,
  translate,
  translateClientText,
  translateLabel,
} from "./localizedText";
export { chatMessageText, invitationShareResultLabel, messagePinText } from "./messageTexts";
export { localDayBounds, selectMessageTime, timeText } from "./messageTime";
export { translationLanguages } from "./translationLanguages";
export { loadTranslations, translationSource } from "./translationSource";
