import { accountFeedbackTranslations } from "./tables/accountFeedback";
import { helpTranslations } from "./tables/appearanceAndNewChat";
import { backgroundHelpTranslations } from "./tables/backgroundHelp";
import { stateTranslations } from "./tables/chatAndMembers";
import { clientPrivacyTranslations } from "./tables/clientPrivacy";
import { confirmationTranslations } from "./tables/confirmation";
import { connectionTranslations } from "./tables/connection";
import { interfaceTranslations } from "./tables/contactAndChatInfo";
import { diagnosticTranslations } from "./tables/diagnostic";
import { directoryTranslations } from "./tables/directory";
import { directoryHelpTranslations } from "./tables/directoryHelp";
import { emptyTranslations } from "./tables/empty";
import { errorTranslations } from "./tables/error";
import { actionTranslations } from "./tables/friendsAndFolders";
import { groupHelpTranslations } from "./tables/groupHelp";
import { groupWorkflowTranslations } from "./tables/groupWorkflow";
import { identityTranslations } from "./tables/identity";
import { loadingTranslations } from "./tables/loading";
import { commonTranslations } from "./tables/mainPages";
import { mediaAccessibilityTranslations } from "./tables/mediaAccessibility";
import { mediaErrorTranslations } from "./tables/mediaError";
import { membershipTranslations } from "./tables/membership";
import { mobileRecoveryTranslations, serverIdentityTranslation } from "./tables/mobileRecovery";
import { mobileRefinementTranslations } from "./tables/mobileRefinement";
import {
  lockScreenNotificationTranslations,
  notificationHelpTranslations,
} from "./tables/notificationHelp";
import { operationFeedbackTranslations } from "./tables/operationFeedback";
import { permissionFeedbackTranslations } from "./tables/permissionFeedback";
import { controlTranslations } from "./tables/profilesAndDevices";
import { progressTranslations } from "./tables/recordingAndPermissions";
import { recoveryHelpTranslations } from "./tables/recoveryHelp";
import { requestHelpTranslations } from "./tables/requestHelp";
import { feedbackTranslations } from "./tables/requestsAndDrafts";
import { safetyContextTranslations, safetyFeedbackTranslations } from "./tables/safetyFeedback";
import { settingsTranslations } from "./tables/settings";
import { settingsPolicyTranslations } from "./tables/settingsPolicy";
import { extraTranslations } from "./tables/signInAndPins";
import { templateTranslations } from "./tables/template";
import { workflowResultTranslations } from "./tables/workflowResult";

/**
 * Rows of "English key|zh-TW|ja|…", one a line. Of two rows with the same key the later one counts. A table is named
 * after the screens that most of its texts are from; a text is found by searching for its English.
 */
export const translationBlocks: readonly string[] = [
  mobileRefinementTranslations,
  mobileRecoveryTranslations,
  serverIdentityTranslation,
  safetyFeedbackTranslations,
  safetyContextTranslations,
  backgroundHelpTranslations,
  clientPrivacyTranslations,
  identityTranslations,
  mediaAccessibilityTranslations,
  settingsPolicyTranslations,
  accountFeedbackTranslations,
  requestHelpTranslations,
  recoveryHelpTranslations,
  groupHelpTranslations,
  notificationHelpTranslations,
  lockScreenNotificationTranslations,
  confirmationTranslations,
  workflowResultTranslations,
  diagnosticTranslations,
  directoryHelpTranslations,
  permissionFeedbackTranslations,
  operationFeedbackTranslations,
  directoryTranslations,
  commonTranslations,
  mediaErrorTranslations,
  errorTranslations,
  groupWorkflowTranslations,
  extraTranslations,
  interfaceTranslations,
  templateTranslations,
  actionTranslations,
  stateTranslations,
  feedbackTranslations,
  controlTranslations,
  membershipTranslations,
  connectionTranslations,
  emptyTranslations,
  settingsTranslations,
  progressTranslations,
  loadingTranslations,
  helpTranslations,
];
