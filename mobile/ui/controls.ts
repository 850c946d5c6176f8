/** The whole toolkit of a screen, from one place. */
export { selectMessageTime } from "../../core/index";
export { Action, type ActionProps } from "./Action";
export { Avatar, type AvatarProps } from "./Avatar";
export { Empty, type EmptyProps } from "./Empty";
export { Field, type FieldProps, NativeDraftField } from "./Field";
export {
  Feedback,
  FeedbackCard,
  FeedbackLayer,
  FeedbackNotice,
  type FeedbackProps,
  MotionModal,
  type Prompt,
  type PromptButton,
  usePrompt,
} from "./feedback/feedback";
export { Header, type HeaderProps } from "./Header";
export { HeaderButton, type HeaderButtonProps } from "./HeaderButton";
export { IconBadge, type IconBadgeProps } from "./icons/IconBadge";
export { type GlyphName, NativeIcon, type NativeIconProps } from "./icons/NativeIcon";
export { TabIcon, type TabIconProps } from "./icons/TabIcon";
export { SearchField, type SearchFieldProps } from "./lists/SearchField";
export { PreferenceSwitch, type PreferenceSwitchProps } from "./PreferenceSwitch";
export { errorText, messageText, PHASE_LABELS } from "./page/texts";
export { ProfileRow, Row, type RowProps } from "./Row";
export { Section, type SectionProps } from "./Section";
export { SegmentedControl, type SegmentedControlProps } from "./SegmentedControl";
export { s } from "./theme/styles";
export { ThemeContext, useTheme } from "./theme/ThemeContext";
export { darkTheme, lightTheme, type MobileTheme, resolveMobileTheme } from "./theme/theme";
