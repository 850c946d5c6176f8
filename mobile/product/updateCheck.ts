export { StartupStoreUpdate, StoreUpdateSettingsRow } from "./updates/StoreUpdate";
export { createStoreUpdateCheck, shouldOfferUpdate } from "./updates/storeUpdateCheck";
export { availableStoreVersion, openUpdateStore, updateStore } from "./updates/updateStore";
