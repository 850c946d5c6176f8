import { useLayoutEffect, useState } from "react";
import { useProduct } from "../../ui/page/productContext";
import { type AdmissionCheck, AdmissionGuard } from "./AdmissionGuard";

/** What a page about joining does after a wait takes a check first, and asks it then; what was agreed to goes on. */
export function useAdmissionGuard(pageKey: string) {
  const { session, snapshot, instance, active, ready } = useProduct();
  const [guard] = useState(() => new AdmissionGuard());
  const identity = JSON.stringify([
    snapshot.scope?.scopeKey ?? null,
    snapshot.generation,
    instance.instanceId,
    instance.capabilities?.groupAdmissionProtocol ?? null,
    pageKey,
    active,
    ready,
  ]);
  // While drawing, so that nothing of the former page can count in between.
  const epoch = guard.sync({ session, identity, isOpen: active && ready });
  useLayoutEffect(() => {
    return guard.attach();
  }, [guard]);
  return { epoch, capture: (): AdmissionCheck => guard.capture(identity) };
}
