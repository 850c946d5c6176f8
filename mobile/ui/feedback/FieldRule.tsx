import { useEffect, useState } from "react";
import { StyleSheet, Text } from "react-native";
import type { z } from "zod";
import { announce } from "../../../platform/announcing";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../theme/ThemeContext";

const PAUSE_MS = 1500;

interface FieldRuleProps {
  readonly rule: string;
  readonly schema: z.ZodTypeAny;
  /** What the field holds. */
  readonly text: string;
}

/**
 * Says what a field asks for when a person pauses at a text that is not enough: the placeholder is gone, and without a
 * word nobody knows why the button stays off.
 */
export function FieldRule({ rule, schema, text }: FieldRuleProps) {
  const theme = useTheme();
  const { t, textAlign } = useLocale();
  const [pausedAt, setPausedAt] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setPausedAt(text), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  const isBroken = (typed: string) => typed !== "" && !schema.safeParse(typed).success;
  const isShown = isBroken(text) && isBroken(pausedAt);
  const line = t(rule);
  // A live region that comes together with its text stays unread.
  useEffect(() => {
    if (isShown) announce(line);
  }, [isShown, line]);
  if (!isShown) return null;
  return <Text style={[styles.rule, { color: theme.danger, textAlign }]}>{line}</Text>;
}

const styles = StyleSheet.create({
  rule: { fontSize: 13, lineHeight: 19 },
});
