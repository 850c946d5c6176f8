import { createContext, type RefObject, useContext, useEffect, useRef } from "react";
import { type ModalProps, Pressable, StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { s } from "../theme/styles";
import { useTheme } from "../theme/ThemeContext";
import { UnbrokenText } from "../theme/UnbrokenText";
import { DialogWindow } from "./DialogWindow";
import { FeedbackCard } from "./FeedbackCard";

export interface PromptButton {
  readonly text: string;
  readonly onPress?: (() => void) | undefined;
  readonly style?: "default" | "cancel" | "destructive";
  readonly isPreferred?: boolean;
}

export interface PromptOptions {
  /** Closing without a button, by the back button or a tap beside the card; allowed unless false. */
  readonly cancelable?: boolean;
  readonly onDismiss?: () => void;
  readonly animationType?: ModalProps["animationType"];
}

/** Asks a question and returns its withdrawal. The texts are shown as they come. */
export type Prompt = (
  title: string,
  message?: string,
  buttons?: readonly PromptButton[],
  options?: PromptOptions,
) => () => void;

export interface PromptRecord {
  readonly title: string;
  readonly message: string | undefined;
  readonly buttons: readonly PromptButton[];
  readonly options: PromptOptions;
}

export const PromptContext = createContext<Prompt | undefined>(undefined);

export function usePrompt(): Prompt {
  const prompt = useContext(PromptContext);
  if (!prompt) throw new Error("Prompt requires a visible feedback layer.");
  return prompt;
}

export interface PromptWindowProps {
  readonly prompt: PromptRecord;
  readonly close: () => void;
}

export function PromptWindow({ prompt, close }: PromptWindowProps) {
  const { choose } = useLocale();
  const { title, message, options } = prompt;
  const buttons = prompt.buttons.length > 0 ? prompt.buttons : [{ text: choose("知道了", "OK") }];
  const firstChoice = useRef<View>(null);
  const asked = useRef(prompt);
  // The next question in the same window: the focus would stay on the place of the last answer.
  useEffect(() => {
    if (asked.current !== prompt) firstChoice.current?.focus();
    asked.current = prompt;
  }, [prompt]);
  const cancel = () => {
    if (options.cancelable === false) return;
    close();
    options.onDismiss?.();
  };
  return (
    <DialogWindow
      visible
      label={title}
      question={prompt}
      animationType={options.animationType ?? "fade"}
      onClose={cancel}
    >
      <FeedbackCard title={title} message={message}>
        <View style={styles.buttons}>
          {buttons.map((button, index) => (
            <PromptChoice
              // biome-ignore lint/suspicious/noArrayIndexKey: the buttons of a question are fixed
              key={index}
              ref={index === 0 ? firstChoice : undefined}
              button={button}
              press={() => {
                close();
                button.onPress?.();
              }}
            />
          ))}
        </View>
      </FeedbackCard>
    </DialogWindow>
  );
}

interface PromptChoiceProps {
  readonly ref: RefObject<View | null> | undefined;
  readonly button: PromptButton;
  readonly press: () => void;
}

function PromptChoice({ ref, button, press }: PromptChoiceProps) {
  const theme = useTheme();
  const [fill, color] =
    button.style === "cancel"
      ? [theme.field, theme.text]
      : button.style === "destructive"
        ? [theme.dangerFill, "#fff"]
        : [theme.accent, theme.onAccent];
  return (
    <Pressable
      ref={ref}
      role="button"
      onPress={press}
      style={({ pressed }) => [styles.button, { backgroundColor: fill }, pressed && styles.pressed]}
    >
      {button.style === "destructive" ? <View style={s.dangerShade} /> : null}
      <UnbrokenText style={[styles.label, { color }]}>{button.text}</UnbrokenText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  buttons: { gap: 8 },
  button: {
    minHeight: 44,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderRadius: 16,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
  pressed: { opacity: 0.6 },
  label: { fontSize: 15, lineHeight: 22, fontWeight: "600", textAlign: "center" },
});
