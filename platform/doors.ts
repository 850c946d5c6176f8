import type { ReactNode, RefObject } from "react";
import type { StyleProp, TextProps, View, ViewProps, ViewStyle } from "react-native";
import type { Store } from "../lib/subscribable";

/** What the program needs of the device. Each door has two forms: `<door>.ts` and `<door>.web.ts`. */

type Unsubscribe = () => void;

export interface AppStateDoor {
  /** Only the app in front of the person counts; a dialog of the system over it does not. */
  readonly isActive: () => boolean;
  readonly subscribe: (listener: (active: boolean) => void) => Unsubscribe;
}

/** For those who must tell an app behind a dialog of the system from one that is out of sight. */
export interface AppVisibilityDoor extends AppStateDoor {
  readonly isInBackground: () => boolean;
}

export interface AccessibilitySettings {
  readonly reduceMotion: boolean;
  readonly reduceTransparency: boolean;
  readonly screenReader: boolean;
}

export interface AccessibilityDoor extends Store<AccessibilitySettings> {
  /** How long content that goes away by itself should stay; absent where the device does not say. */
  readonly recommendedTimeout?: (milliseconds: number) => Promise<number>;
}

export interface AppearanceDoor {
  readonly isDark: Store<boolean>;
  /** Makes the system's own dialogs and keyboards follow the chosen theme. */
  readonly override: (theme: "light" | "dark" | "system") => void;
}

export interface ClipboardDoor {
  /** Copies a text that history and previews of the clipboard should not show; false when it failed. */
  readonly copySensitive: (text: string) => Promise<boolean>;
}

export interface LinksDoor {
  /** Rejects when nothing on the device opens the address. */
  readonly open: (url: string) => Promise<void>;
}

export interface GradientProps {
  readonly colors: readonly string[];
  /** Places of the colours from 0 to 1; spread evenly when absent. */
  readonly stops?: readonly number[];
  /** Where the first colour and the last one lie, as shares of width and height; top to bottom when absent. */
  readonly from?: readonly [x: number, y: number];
  readonly to?: readonly [x: number, y: number];
  readonly style?: StyleProp<ViewStyle>;
}

export interface PlatformImageProps {
  /** An address, or a picture that comes with the app. */
  readonly source: string | BundledPicture | undefined;
  readonly fit: "contain" | "cover" | "fill";
  /** Moving pictures move. */
  readonly animated: boolean;
  readonly memoryCache: boolean;
  /** Starts and stops the movement while the picture stays. */
  readonly manageAnimation: boolean;
  /** Another text means another picture: a reused row then never shows the old one. */
  readonly recyclingKey: string | undefined;
  /** Milliseconds of the cross-fade; 0 for none. */
  readonly transition: number;
  /** White behind what is transparent, once the picture is there: for one that fills its place. */
  readonly onWhite: boolean;
  readonly style: StyleProp<ViewStyle>;
  readonly onLoad: ((size: { width: number; height: number }) => void) | undefined;
  readonly onError: (() => void) | undefined;
}

/** A container that hides its content without unmounting it, its scroll position kept. */
export interface RetainedPaneProps {
  readonly searchHidden: boolean;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}

/** A picture that comes with the app: a number on a phone, an address in a browser. */
export type BundledPicture = number | { readonly uri: string };

export interface TilePatternProps {
  /** Only its shape counts. */
  readonly tile: BundledPicture;
  readonly tileSize: number;
  readonly columns: number;
  readonly rows: number;
  /** One colour, or the four of a gradient. */
  readonly ink: readonly string[];
  /** The same colours as the background of a view. */
  readonly fill: ViewStyle;
  readonly opacity: number;
}

/** Spread over a view: what the keys of a keyboard do while it has the focus. */
export interface KeyProps {
  readonly onKeyDown?: (event: {
    readonly key: string;
    readonly preventDefault: () => void;
    readonly stopPropagation: () => void;
  }) => void;
}

export interface BackdropTargetProps {
  readonly targetRef: RefObject<View | null>;
  readonly children: ReactNode;
}

/** Fills its parent with what lies behind it, blurred. */
export interface BackdropBlurProps {
  readonly target: RefObject<View | null>;
  readonly dark: boolean;
  /** How strong the blur is from top (0) to bottom (1), as pairs of place and opacity. */
  readonly fade: readonly (readonly [place: number, opacity: number])[];
}

/** Small texts in files of the app's own. Paths are addresses that begin with "file://". */
export interface FilesDoor {
  /** Ends with "/"; absent where the device offers none. */
  readonly documentDirectory: string | undefined;
  /** Undefined for a path where nothing is. */
  readonly info: (
    path: string,
  ) => Promise<{ readonly size: number; readonly isDirectory: boolean } | undefined>;
  /** Undefined for a file that does not exist. */
  readonly readText: (path: string) => Promise<string | undefined>;
  /** Replaces the file. */
  readonly writeText: (path: string, text: string) => Promise<void>;
  /** Makes the missing parents too. */
  readonly makeDirectory: (path: string) => Promise<void>;
  /** Replaces the target. */
  readonly move: (from: string, to: string) => Promise<void>;
  /** Succeeds when nothing is there. */
  readonly remove: (path: string) => Promise<void>;
}

/** When a stored secret can be read: while the device is unlocked, or ever since its first unlock. */
export type SecretAccess = "unlocked" | "after-first-unlock";

/** Texts that only this device can read, and only through this app. */
export interface SecureStoreDoor {
  /** False where the device can't encrypt or store: values then last as long as the program runs. */
  readonly lasting: boolean;
  readonly get: (key: string) => Promise<string | null>;
  readonly set: (key: string, text: string, access?: SecretAccess) => Promise<void>;
  readonly remove: (key: string) => Promise<void>;
}

/** As the secure store, for texts of any length and number. Each has a name within a folder. */
export interface PrivateTextsDoor {
  /** Everything in the folder by its name, but what this device can't decrypt any more. */
  readonly readAll: (folder: string) => Promise<ReadonlyMap<string, string>>;
  readonly write: (folder: string, name: string, text: string) => Promise<void>;
  /** Succeeds when nothing is there. */
  readonly remove: (folder: string, name: string) => Promise<void>;
  /** Removes the folder with everything in it. */
  readonly clear: (folder: string) => Promise<void>;
}

/** Absent where the device does not say how its network is. */
export interface NetworkDoor {
  /** Tells of each change: whether the device still has the network that open connections use. */
  readonly subscribe: (listener: (isConnected: boolean) => void) => Unsubscribe;
}

/** Why a device keeps only until the app is closed what it should store: it refuses, or has no room left. */
export type StorageTrouble = "blocked" | "full";

export interface DigestDoor {
  /** SHA-256 of a text as 64 lower-case hexadecimal digits. */
  readonly sha256Hex: (text: string) => Promise<string>;
  readonly randomUuid: () => string;
}

export interface DeviceFactsDoor {
  /** Tags of the person's languages, the preferred one first. */
  readonly locales: Store<readonly string[]>;
  readonly applicationId: string;
  readonly applicationName: string;
  readonly version: string;
  /** Absent in a browser: whatever only a phone has is not shown there. */
  readonly phone: PhoneFacts | undefined;
}

export interface PhoneFacts {
  /** Of Android, 26 for Android 8. */
  readonly apiLevel: number;
  readonly manufacturer: string;
  readonly brand: string;
}

/** The settings that the system keeps. Everything rejects where the page can't be opened. */
export interface SystemSettingsDoor {
  /** The system's page about this app. */
  readonly openApp: () => Promise<void>;
  /** Any other page of Android's settings, by the name of its intent. */
  readonly openIntent: (action: string, extras?: Readonly<Record<string, string>>) => Promise<void>;
}

export interface BackButtonDoor {
  /** The last handler is asked first; one that answers false leaves the press to those before it. */
  readonly subscribe: (handler: () => boolean) => Unsubscribe;
}

/** Runs a task while no other window of the app runs one of that name. */
export type Exclusively = <Result>(name: string, task: () => Promise<Result>) => Promise<Result>;

/** What the windows of the app in one browser show, each account and each chat as a word of its own. */
export interface OpenWindowsDoor {
  /** Holds until it is taken back with the function that this gives, or the window is closed. */
  readonly say: (word: string) => () => void;
  /** By any window, this one included. */
  readonly said: () => Promise<ReadonlySet<string>>;
  readonly isSaidElsewhere: (word: string) => Promise<boolean>;
}

/** Files of the cache directory that are fetched and soon deleted. */
export interface PrivateDownloadsDoor {
  readonly available: boolean;
  readonly create: (name: string) => PrivateDownloadFile;
}

export interface PrivateDownloadFile {
  /** Fails when it is aborted. The size is absent when no file came of it. */
  readonly download: (
    url: string,
    signal: AbortSignal,
  ) => Promise<{ readonly uri: string; readonly status: number; readonly size?: number }>;
  /** Does nothing when the file is gone. */
  readonly remove: () => Promise<void>;
}

/** Around a list: its `refreshControl`, which the list gives its style and its content. */
export interface PullControlProps extends ViewProps {
  readonly refreshing: boolean;
  readonly enabled: boolean;
  readonly onRefresh: () => void;
  readonly color: string;
  readonly background: string;
  /** What a refresh is called, for keyboards and screen readers. */
  readonly label: string;
}

/** One line that shrinks to fit, as far as the given share of its size. */
export interface FittedTextProps extends TextProps {
  readonly smallest: number;
  /** Goes on in the next line where a word ends: only a word that is too long makes the text smaller. */
  readonly wraps?: boolean;
}
