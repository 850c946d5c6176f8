import type { NativeSyntheticEvent, TextInput } from "react-native";
import type { TextFieldDoor } from "./textFieldDoor";

/** In a browser the component hands out its element. */
const elementOf = (field: TextInput) => field as unknown as HTMLTextAreaElement;

const mouse = matchMedia("(hover: hover) and (pointer: fine)");
/** An iPhone enlarges the page around a field with smaller ones, and leaves it so. */
const leastLetters = /iPhone/.test(navigator.userAgent) ? 16 : 0;
/** Measuring the text at every letter takes longer than all else that the letter changes. */
const growsByItself = CSS.supports("field-sizing", "content");
/** Instead of the key, where a browser ends a composition before it tells of the key that did so. */
const COMPOSING = 229;

export const textField: TextFieldDoor = {
  select: (field, start, end) => elementOf(field).setSelectionRange(start, end),
  letterSize: (chosen) => Math.max(leastLetters, chosen),
  fitHeight(field) {
    const { style } = elementOf(field);
    if (growsByItself) {
      style.setProperty("field-sizing", "content");
      return;
    }
    // Its own height would keep it from shrinking.
    style.height = "0";
    style.height = `${elementOf(field).scrollHeight}px`;
  },
  fitHint(field) {
    const element = elementOf(field);
    element.style.removeProperty("--hint");
    const { clientWidth, scrollWidth } = element;
    // Both are rounded.
    const share = (clientWidth - 1) / scrollWidth;
    if (scrollWidth > clientWidth) element.style.setProperty("--hint", `${share}em`);
  },
  focus: (field) => elementOf(field).focus({ preventScroll: true }),
  hasKeys: () => mouse.matches,
  onStray(listener) {
    const ended = new AbortController();
    const { signal } = ended;
    // Buttons keep the focus, and what was marked stays marked.
    const hearClick = ({ detail, buttons, target }: MouseEvent) => {
      // A screen reader counts no clicks, or never lets go of the button: whoever uses one stays where they read.
      const isByMouse = detail > 0 && buttons === 0;
      const isOnControl = (target as Element).closest("button, [role=slider]");
      if (isByMouse && !isOnControl && getSelection()?.isCollapsed) listener();
    };
    // Text fields let no key through to the page, and a dialog keeps the focus.
    const hearKey = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
      if (/^\S$/u.test(key) && !metaKey && (!ctrlKey || altKey)) listener();
    };
    document.addEventListener("click", hearClick, { capture: true, signal });
    document.addEventListener("keydown", hearKey, { signal });
    return () => ended.abort();
  },
  isLeftByKeys: () => document.activeElement?.matches("button:focus-visible") ?? false,
  submitKeys: (submit) => ({
    onKeyPress(event: NativeSyntheticEvent<KeyboardEvent>) {
      const { key, keyCode, shiftKey, isComposing, repeat } = event.nativeEvent;
      if (!mouse.matches || key !== "Enter" || shiftKey) return;
      // The key chooses letters that are being composed.
      if (isComposing || keyCode === COMPOSING) return;
      event.preventDefault();
      // Still held since it has opened the chat, the key would send what was left half-written there.
      if (repeat) return;
      // While the last letter's key is held, React tells of the caret only with this event, and draws right after it.
      queueMicrotask(() => queueMicrotask(submit));
    },
  }),
};
