/*
 * Draws a round avatar for a person, a group or a folder: a photo if there is one, else a letter
 * or icon on a gradient. Avatar gets photos of people and groups from the shared cache through
 * usePrivateAvatar, while a folder brings its own picture. On top come the online dot or the
 * corner badge. Sizes follow from one size property, with lower limits for the badge.
 */
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Gradient } from "../../platform/Gradient";
import { groupKey } from "./AccountAvatarCache";
import { usePrivateAvatar } from "./AvatarProvider";
import { avatarGradient } from "./avatarGradient";
import { NativeIcon } from "./icons/NativeIcon";
import { NativeImage } from "./icons/NativeImage";
import { usePresence } from "./PresenceProvider";
import { decoration } from "./theme/hidden";
import { useTheme } from "./theme/ThemeContext";

/**
 * With groupId set, the photo is looked up by the group and userId is ignored for it. A folder
 * looks up no photo at all.
 */
export interface AvatarProps {
  readonly name: string;
  readonly size?: number;
  readonly userId?: string | undefined;
  /** Makes it the avatar of a group. */
  readonly groupId?: string | undefined;
  /** What the colours are chosen by, when neither id nor name should decide. */
  readonly identity?: string | undefined;
  /** Shows the green dot of a person who is online. */
  readonly showPresence?: boolean;
  /** May show a photo at all. */
  readonly enabled?: boolean;
  /** May load now; false for a row that is off the screen. */
  readonly readEnabled?: boolean;
  /** The photo version that the caller knows. */
  readonly version?: string | undefined;
  /**
   * Asks for the photo again even if the cache holds a fresh one.
   */
  readonly refresh?: boolean;
  readonly folder?: boolean;
  /** The folder's picture, a JPEG in base64. */
  readonly folderIcon?: string | undefined;
}

export const Avatar = memo(function Avatar({
  name,
  size = 52,
  userId,
  groupId,
  identity,
  showPresence = false,
  enabled = true,
  readEnabled = enabled,
  version,
  refresh = false,
  folder = false,
  folderIcon,
}: AvatarProps) {
  // Hooks must run at every drawing, so groups and folders don't skip the calls below but pass
  // false to them.
  const isPerson = groupId === undefined && !folder;
  const presence = usePresence(userId, isPerson && showPresence && enabled && readEnabled);
  const entry = usePrivateAvatar(
    groupId === undefined ? userId : groupKey(groupId),
    enabled && !folder,
    version,
    refresh,
    readEnabled,
  );
  const icon = folderIcon ? `data:image/jpeg;base64,${folderIcon}` : undefined;
  // A folder takes nothing but its own icon, even if a user id is given as well.
  const photo = folder ? icon : entry?.uri;
  const circle = { width: size, height: size, borderRadius: size / 2 };
  // A folder with neither picture nor name already shows a large folder icon in its circle, so it
  // gets no corner badge repeating it.
  const hasName = name.trim() !== "";
  // The colours come from identity, else the group id, else the user id, else the name. As long as
  // an id is given, a new name leaves them as they are.
  return (
    <View {...decoration} style={{ width: size, height: size }}>
      {photo ? (
        <NativeImage
          source={photo}
          fit="cover"
          recyclingKey={entry?.recyclingKey ?? photo}
          style={circle}
        />
      ) : (
        <Initial
          name={name}
          size={size}
          seed={identity ?? groupId ?? userId ?? name}
          folder={folder}
        />
      )}
      {presence?.status === "online" ? <OnlineDot /> : null}
      {groupId !== undefined || (folder && (photo !== undefined || hasName)) ? (
        <CornerBadge size={size} group={!folder} />
      ) : null}
    </View>
  );
});

interface InitialProps {
  readonly name: string;
  readonly size: number;
  readonly seed: string;
  readonly folder: boolean;
}

function Initial({ name, size, seed, folder }: InitialProps) {
  const colors = avatarGradient(seed);
  // Destructuring takes a whole code point, so an emoji at the start isn't cut in half. A blank
  // name gives undefined, which ends as the folder icon or as "?".
  const [first] = name.trim();
  const circle = { width: size, height: size, borderRadius: size / 2 };
  return (
    <View style={[circle, styles.initial, { backgroundColor: colors[0] }]}>
      <Gradient colors={colors} style={[StyleSheet.absoluteFill, { borderRadius: size / 2 }]} />
      {folder && !first ? (
        <NativeIcon name="folder" size={0.42 * size} color="#fff" />
      ) : (
        <Text
          allowFontScaling={false}
          style={[styles.letter, { fontSize: 0.37 * size, lineHeight: 0.5 * size }]}
        >
          {first?.toUpperCase() ?? "?"}
        </Text>
      )}
    </View>
  );
}

function OnlineDot() {
  const theme = useTheme();
  // The border has the colour of the surface behind, which sets the dot off from the photo.
  return <View style={[styles.online, { borderColor: theme.surface }]} />;
}

/** Tells a group or a folder from a person. */
function CornerBadge({ size, group }: { readonly size: number; readonly group: boolean }) {
  const theme = useTheme();
  // The lower limits keep the badge readable on small avatars. At size 52 the share is 17.68, so
  // the badge is 18 wide with an icon of 11.44; at size 100 they are 34 and 22.
  const badge = Math.max(18, 0.34 * size);
  const icon = Math.max(11, 0.22 * size);
  return (
    <View
      style={[
        styles.corner,
        {
          width: badge,
          height: badge,
          borderRadius: badge / 2,
          borderColor: theme.surfaceEdge,
          backgroundColor: theme.accentSoft,
        },
      ]}
    >
      <NativeIcon name={group ? "group" : "folder"} size={icon} schemeAccent={group} />
    </View>
  );
}

/**
 * The dot has a fixed size whatever the avatar measures, while the badge gets its size from
 * CornerBadge.
 */
const styles = StyleSheet.create({
  initial: {
    alignItems: "center",
    justifyContent: "center",
    overflow: "hidden",
    borderWidth: 0.75,
    borderColor: "rgba(255,255,255,0.22)",
  },
  letter: { color: "#fff", fontWeight: "600", textAlign: "center" },
  online: {
    position: "absolute",
    right: 0,
    bottom: 0,
    width: 14,
    height: 14,
    borderRadius: 7,
    borderWidth: 2,
    backgroundColor: "#40c975",
  },
  corner: {
    position: "absolute",
    right: -1,
    bottom: -1,
    borderWidth: 2,
    alignItems: "center",
    justifyContent: "center",
  },
});
