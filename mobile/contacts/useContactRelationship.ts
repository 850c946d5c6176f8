import { useEffect, useRef, useState } from "react";
import {
  matchesPeerRelationshipChange,
  type PeerRelationship,
  type PeerRelationshipChange,
} from "../../core/social/contacts/contacts";
import { nativeProfilePreview } from "../../core/social/workflows/ProfilePreviewCache";
import { readNativePeerProfile } from "../../core/social/workflows/profilePreviews";
import { useLocale } from "../i18n/LocaleContext";
import { useProduct } from "../ui/page/productContext";
import { useLatest } from "../ui/page/useLatest";

type Change = Exclude<PeerRelationshipChange, "delete">;

interface ReadState {
  readonly relationship: PeerRelationship | undefined;
  /** Read just now, and as the last change wants it. */
  readonly confirmed: boolean;
  readonly problem: "failed" | "unconfirmed" | undefined;
}

/**
 * How the account stands to a person. After a change it is read back: the change counts when the server shows
 * it, and `onConfirmed` tells so.
 */
export function useContactRelationship(userId: string, onConfirmed: (change: Change) => void) {
  const { api, session, snapshot, ready, active, unmarkDeletedFriend } = useProduct();
  const { choose, t } = useLocale();
  const { generation, contactsRevision, recoveryRevision } = snapshot;
  const [reloads, setReloads] = useState(0);
  const [state, setState] = useState<ReadState>(() => ({
    relationship: nativeProfilePreview(session).peers.get(userId),
    confirmed: false,
    problem: undefined,
  }));
  const pending = useRef<{ readonly generation: number; readonly change: Change }>(undefined);
  const latest = useLatest({ onConfirmed, unmarkDeletedFriend });

  // After any of these the relationship may be another.
  useEffect(() => {
    setState(({ relationship }) => ({ relationship, confirmed: false, problem: undefined }));
    if (!ready || !active) return undefined;
    const expected = pending.current;
    let isCurrent = true;
    const isWanted = () => isCurrent && pending.current === expected;
    readNativePeerProfile(api, session, userId).then(
      (relationship) => {
        if (!isWanted()) return;
        if (relationship.isFriend) latest.current.unmarkDeletedFriend(userId);
        const change = expected?.generation === generation ? expected.change : undefined;
        if (change && !matchesPeerRelationshipChange(change, relationship)) {
          setState({ relationship, confirmed: false, problem: "unconfirmed" });
          return;
        }
        pending.current = undefined;
        setState({ relationship, confirmed: true, problem: undefined });
        if (change) latest.current.onConfirmed(change);
      },
      () => {
        if (isWanted()) setState((held) => ({ ...held, problem: "failed" }));
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [
    api,
    session,
    userId,
    ready,
    active,
    generation,
    contactsRevision,
    recoveryRevision,
    reloads,
    latest,
  ]);

  const problems = {
    failed: t("关系资料读取失败，请返回后重试。"),
    unconfirmed: choose(
      "关系更新尚未确认，请重新加载后再检查。",
      "The relationship update is not confirmed. Reload and check again.",
    ),
  };
  const reload = () => setReloads((count) => count + 1);
  return {
    relationship: state.relationship,
    confirmed: state.confirmed,
    readError: state.problem && problems[state.problem],
    reload,
    /** Call it once the server has accepted a change. */
    expect(change: Change) {
      pending.current = { generation, change };
      reload();
    },
  };
}
