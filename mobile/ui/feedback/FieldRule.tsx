import { useEffect, useState } from "react";
import { StyleSheet, Text } from "react-native";
import type { z } from "zod";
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
  if (!isBroken(text) || !isBroken(pausedAt)) return null;
  return (
    <Text aria-live="polite" style={[styles.rule, { color: theme.danger, textAlign }]}>
      {t(rule)}
    </Text>
  );
}

const styles = StyleSheet.create({
  rule: { fontSize: 13, lineHeight: 19 },
});
