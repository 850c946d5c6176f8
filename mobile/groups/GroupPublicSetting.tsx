import { useCallback, useEffect, useState } from "react";
import { bilingual } from "../../core/i18n/localizedText";
import type { GroupVisibility } from "../../core/social/groupHistoryRecords";
import { canManageGroup } from "../../core/social/groupPermissions";
import type { GroupDetails } from "../../core/social/groupRecords";
import { onReturn } from "../../platform/onReturn";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { Feedback } from "../ui/feedback/feedback";
import { PreferenceSwitch } from "../ui/PreferenceSwitch";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { ProfileRow } from "../ui/Row";

/** Lists a group in the directory of its server, or takes it out. Only who manages the group sees it. */
export function GroupPublicSetting({ details }: { readonly details: GroupDetails }) {
  return canManageGroup(details) ? <PublicSwitch details={details} /> : null;
}

function PublicSwitch({ details }: { readonly details: GroupDetails }) {
  const { choose } = useLocale();
  const { api, active, ready } = useProduct();
  const { id, createdAtMs } = details;
  const mayAct = active && ready;
  const action = useAction(JSON.stringify([mayAct, id, createdAtMs]));
  const { busy, runRead } = action;
  const [visibility, setVisibility] = useState<GroupVisibility>();
  const read = useCallback(
    async (signal?: AbortSignal) => {
      const found = await api.getGroupVisibility(id, signal);
      // The switch may have been saved meanwhile.
      setVisibility((known) => (known && known.revision > found.revision ? known : found));
      return found;
    },
    [api, id],
  );

  // Whatever was known of another group, or before an interruption, is read anew.
  useEffect(() => {
    setVisibility(undefined);
    if (!mayAct) return undefined;
    void runRead(read);
    // Another device may have changed it. A click that brings the window to the front still counts: nothing is locked.
    return onReturn(() => void read().catch(() => undefined));
  }, [runRead, read, mayAct, createdAtMs]);

  const change = (isPublic: boolean) => {
    if (!visibility) return;
    void action.run(
      async (signal) => {
        try {
          return await api.setGroupVisibility({ ...visibility, isPublic });
        } catch (cause) {
          // Perhaps another device was faster: then it stands as wanted, or the next attempt begins with what is there.
          const found = await read(signal).catch(() => undefined);
          if (found?.isPublic === isPublic) return found;
          throw cause;
        }
      },
      (saved) => {
        setVisibility(saved);
        action.setNotice(bilingual("保存成功", "Saved"));
      },
    );
  };
  const title = choose("公开群组", "Public group");
  return (
    <>
      <ProfileRow
        title={title}
        literalTitle
        subtitle={choose(
          "在本服务器的公开群列表中展示，入群仍遵循审核设置。",
          "List on this server. Existing join approval rules still apply.",
        )}
        literalSubtitle
        trailing={
          <PreferenceSwitch
            value={visibility?.isPublic ?? false}
            disabled={!mayAct || visibility?.groupCreatedAtMs !== createdAtMs || busy}
            accessibilityLabel={title}
            onValueChange={change}
          />
        }
      />
      <Feedback {...action} success />
      {action.readError ? (
        <Action
          title={choose("刷新", "Refresh")}
          secondary
          disabled={!mayAct || busy}
          onPress={() => void runRead(read)}
        />
      ) : null}
    </>
  );
}
