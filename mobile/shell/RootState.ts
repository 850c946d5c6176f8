import type { ApiClient, SessionRevocationCapture } from "../../core/api/contract";
import type { PublicSafetyPolicy } from "../../core/api/safetyRecords";
import { type Appearance, DEFAULT_APPEARANCE } from "../../core/kernel/appearance";
import type { User } from "../../core/kernel/signInRecords";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import type { RelaySessionView } from "../notifications/relay/RelaySessionState";
import type { SelectedServer, SessionFailure } from "../ui/page/contracts";
import type { RecentServerView } from "./account/RecentServerHistory";
import type { PendingServerChange } from "./discovery";

/** All that the root shows and acts on. Replaced whole on every change. */
export interface RootState {
  readonly appearance: Appearance;
  readonly address: string;
  readonly allowLocalHttp: boolean;
  readonly recentServers: RecentServerView;
  /** A known address that answered as another server; the person decides. */
  readonly pendingChange?: PendingServerChange | undefined;
  readonly selected?: SelectedServer | undefined;
  readonly snapshot?: SessionSnapshot | undefined;
  readonly user?: User | undefined;
  readonly form: SignInForm;
  /** Ties a registration and what belongs to it to the exact content of the form. */
  readonly formId?: string | undefined;
  readonly policyReview?: PolicyReviewRequest | undefined;
  /** An operation runs: nothing else can be started. */
  readonly busy: boolean;
  /** The account is closed; what belonged to it is still being released. */
  readonly signingOut?: boolean | undefined;
  readonly error: string;
  readonly notice: string;
  readonly failure?: SessionFailure | undefined;
  /** A saved sign-in is being looked for, at the start of the program, or has been found and is restored. */
  readonly restoring?: "looking" | "found" | undefined;
  /** What became of a saved sign-in that was not restored. */
  readonly resumeOutcome?: "retained" | "cleared" | undefined;
  readonly savedServerUsesHttp: boolean;
  /** The server whose sign-in ended while it was in use. */
  readonly expiredSelection?: SelectedServer | undefined;
  /** This sign-in is saved for the next launch. */
  readonly keepSignedIn: boolean;
  /** A sign-in that the server has ended, until the root is free to deal with it. */
  readonly expiredSession?: SessionRevocationCapture | undefined;
  readonly remotePushSetting?: RemotePushSetting | undefined;
  /** Only in builds that have a notification relay. */
  readonly relayView?: RelaySessionView | undefined;
}

/** Whether an account wants notifications, as the signed-in app has last reported it. */
export interface RemotePushSetting {
  readonly api: ApiClient;
  readonly scopeKey: string;
  readonly generation: number;
  readonly enabled: boolean | undefined;
}

export interface SignInForm {
  readonly registering: boolean;
  readonly username: string;
  readonly password: string;
  readonly displayName: string;
  readonly rememberAccount: boolean;
  readonly rememberPassword: boolean;
}

export interface PolicyReviewRequest {
  readonly api: ApiClient;
  readonly policy: PublicSafetyPolicy;
}

export const EMPTY_FORM: SignInForm = {
  registering: false,
  username: "",
  password: "",
  displayName: "",
  rememberAccount: false,
  rememberPassword: false,
};

export const NO_MESSAGES = { error: "", notice: "", failure: undefined } as const;

export function initialState(address: string): RootState {
  return {
    appearance: DEFAULT_APPEARANCE,
    address,
    allowLocalHttp: address.startsWith("http:"),
    recentServers: { servers: [], loading: true },
    form: EMPTY_FORM,
    busy: true,
    ...NO_MESSAGES,
    restoring: "looking",
    savedServerUsesHttp: false,
    keepSignedIn: false,
  };
}
