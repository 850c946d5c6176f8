import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from "react";
import { Keyboard, type TextInput, useWindowDimensions } from "react-native";
import { insertEmoji } from "../../../core/session/chat/insertEmoji";
import { keyboard } from "../../../platform/keyboard";
import { textField } from "../../../platform/textField";
import { useLatest } from "../../ui/page/useLatest";
import type { NativeDraftStore } from "../state/NativeDraftStore";
import type { FieldCaret, TextRange } from "./useFieldCaret";

/** What the person chose in the media panel. */
export type MediaMode = "gif" | "attachments";

/** The panels that trade places with the keyboard: emoji, stickers and attachments. */
export function useComposerPanels(
  drafts: NativeDraftStore,
  isSendingMedia: boolean,
  field: RefObject<TextInput | null>,
  caret: FieldCaret,
) {
  const [isEmojiOpen, setEmojiOpen] = useState(false);
  const [mediaMode, setMediaMode] = useState<MediaMode>();
  // What is being sent takes the picker's place for good.
  if (isSendingMedia && mediaMode) setMediaMode(undefined);
  /** Where the next emoji goes: the panel takes the focus from the field. */
  const place = useRef<TextRange>(undefined);
  const dismissKeyboard = useRef(false);
  const keyboardHeight = useRef(0);
  const closesWithKeyboard = useRef(false);
  const isFocused = () => field.current?.isFocused() ?? false;
  const textEnd = () => {
    const end = drafts.getSnapshot().text.length;
    return { start: end, end };
  };
  /** A panel is about to cover the keyboard's place. */
  const takeKeyboardsPlace = () => {
    closesWithKeyboard.current = false;
    dismissKeyboard.current =
      !textField.hasKeys() && (Keyboard.isVisible() || isFocused() || keyboardHeight.current > 0);
  };
  const closeMedia = () => setMediaMode(undefined);
  const close = () => {
    setEmojiOpen(false);
    closeMedia();
  };
  const giveKeyboardItsPlace = () => {
    if (!closesWithKeyboard.current || !isFocused()) return;
    closesWithKeyboard.current = false;
    close();
  };
  const latestGiving = useLatest(giveKeyboardItsPlace);
  const { height: toldHeight } = useWindowDimensions();
  // A browser has to lay out the page for it.
  const windowHeight = useMemo(() => keyboard.windowHeight(toldHeight), [toldHeight]);
  // Some browsers make the page smaller for the keyboard: it never covers the panel then.
  useLayoutEffect(() => {
    latestGiving.current();
  }, [latestGiving, windowHeight]);
  const openMedia = (mode: MediaMode) => {
    takeKeyboardsPlace();
    setEmojiOpen(false);
    setMediaMode(mode);
  };
  return {
    isEmojiOpen,
    mediaMode,
    isOpen: isEmojiOpen || mediaMode !== undefined,
    dismissKeyboard,
    close,
    closeMedia,
    toggleAttachments() {
      openMedia("attachments");
      if (mediaMode === "attachments") closeMedia();
    },
    openGif: () => openMedia("gif"),
    toggleEmoji() {
      if (isEmojiOpen) {
        setEmojiOpen(false);
        if (place.current) caret.select(place.current);
        return;
      }
      place.current = isFocused() ? caret.current.current : textEnd();
      takeKeyboardsPlace();
      closeMedia();
      setEmojiOpen(true);
    },
    insert(emoji: string) {
      const { start, end } = place.current ?? textEnd();
      const next = insertEmoji(drafts.getSnapshot().text, emoji, start, end);
      if (!next) return;
      place.current = { start: next.caret, end: next.caret };
      drafts.setText(next.text);
      caret.moveTo(next.caret);
    },
    /** The person moved the caret: with a keyboard of keys the field is used beside the panel. */
    fieldSelected(range: TextRange) {
      if (isEmojiOpen && isFocused()) place.current = range;
    },
    fieldFocused() {
      dismissKeyboard.current = false;
      closesWithKeyboard.current = isEmojiOpen || mediaMode !== undefined;
    },
    /** The panel goes once the keyboard covers it. */
    keyboardMoved(height: number, settled: boolean) {
      keyboardHeight.current = height;
      if (settled) giveKeyboardItsPlace();
    },
  };
}
