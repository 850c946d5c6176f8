import { StyleSheet } from "react-native";

/** Measures that the screens share. Containers lay out left to right and mirror themselves. */
export const s = StyleSheet.create({
  grow: { flex: 1 },
  dim: { opacity: 0.45 },
  screen: { flex: 1 },
  header: {
    minHeight: 62,
    flexShrink: 0,
    paddingVertical: 8,
    paddingHorizontal: 10,
    flexDirection: "row",
    alignItems: "center",
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  headerSide: { minWidth: 44, flexShrink: 0, justifyContent: "center" },
  headerCenter: { flex: 1, minWidth: 0, alignItems: "center", paddingHorizontal: 8 },
  headerAction: {
    minWidth: 44,
    minHeight: 44,
    alignItems: "center",
    justifyContent: "center",
    flexDirection: "row",
    gap: 3,
    paddingHorizontal: 3,
  },
  action: {
    minHeight: 48,
    paddingHorizontal: 18,
    paddingVertical: 12,
    borderRadius: 24,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
  /** Under white text on the danger colour, which alone is too light to read it well. */
  dangerShade: {
    ...StyleSheet.absoluteFill,
    backgroundColor: "#00000017",
  },
  /** Of whoever or whatever a page is about. A name without spaces breaks where the line ends. */
  profileName: {
    maxWidth: "100%",
    fontSize: 24,
    lineHeight: 32,
    fontWeight: "600",
    textAlign: "center",
  },
  row: { paddingStart: 14, flexDirection: "row", alignItems: "center", gap: 16 },
  rowContent: {
    flex: 1,
    minWidth: 0,
    minHeight: 56,
    paddingEnd: 16,
    paddingVertical: 12,
    flexDirection: "row",
    alignItems: "center",
    gap: 10,
  },
  rowDivider: { borderTopWidth: StyleSheet.hairlineWidth },
  field: {
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 16,
    fontSize: 16,
    lineHeight: 22,
  },
  form: { padding: 20, gap: 20, paddingBottom: 32 },
  listContent: { paddingBottom: 32 },
});

/** Moves the padding of a row's start and end to the other sides in a right-to-left language. */
export const mirrored = StyleSheet.create({
  row: { paddingStart: 0, paddingEnd: 14 },
  rowContent: { paddingEnd: 0, paddingStart: 16 },
});
