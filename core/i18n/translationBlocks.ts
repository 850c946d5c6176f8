import { accountFeedbackTranslations } from "./blocks/accountFeedback";
import { actionTranslations } from "./blocks/action";
import { backgroundHelpTranslations } from "./blocks/backgroundHelp";
import { commonTranslations } from "./blocks/common";
import { confirmationTranslations } from "./blocks/confirmation";
import { connectionTranslations } from "./blocks/connection";
import { controlTranslations } from "./blocks/control";
import { diagnosticTranslations } from "./blocks/diagnostic";
import { directoryTranslations } from "./blocks/directory";
import { directoryHelpTranslations } from "./blocks/directoryHelp";
import { emptyTranslations } from "./blocks/empty";
import { errorTranslations } from "./blocks/error";
import { extraTranslations } from "./blocks/extra";
import { feedbackTranslations } from "./blocks/feedback";
import { groupHelpTranslations } from "./blocks/groupHelp";
import { groupWorkflowTranslations } from "./blocks/groupWorkflow";
import { helpTranslations } from "./blocks/help";
import { identityTranslations } from "./blocks/identity";
import { interfaceTranslations } from "./blocks/interface";
import { loadingTranslations } from "./blocks/loading";
import { mediaAccessibilityTranslations } from "./blocks/mediaAccessibility";
import { mediaErrorTranslations } from "./blocks/mediaError";
import { membershipTranslations } from "./blocks/membership";
import { mobileRecoveryTranslations, serverIdentityTranslation } from "./blocks/mobileRecovery";
import { mobileRefinementTranslations } from "./blocks/mobileRefinement";
import {
  lockScreenNotificationTranslations,
  notificationHelpTranslations,
} from "./blocks/notificationHelp";
import { operationFeedbackTranslations } from "./blocks/operationFeedback";
import { permissionFeedbackTranslations } from "./blocks/permissionFeedback";
import { progressTranslations } from "./blocks/progress";
import { recoveryHelpTranslations } from "./blocks/recoveryHelp";
import { requestHelpTranslations } from "./blocks/requestHelp";
import { safetyContextTranslations, safetyFeedbackTranslations } from "./blocks/safetyFeedback";
import { settingsTranslations } from "./blocks/settings";
import { settingsPolicyTranslations } from "./blocks/settingsPolicy";
import { stateTranslations } from "./blocks/state";
import { templateTranslations } from "./blocks/template";
import { workflowResultTranslations } from "./blocks/workflowResult";

/**
 * Rows of "English key|zh-TW|ja|…", one a line. Of two rows with the same key the later one counts.
 */
export const translationBlocks: readonly string[] = [
  mobileRefinementTranslations,
  mobileRecoveryTranslations,
  serverIdentityTranslation,
  safetyFeedbackTranslations,
  safetyContextTranslations,
  backgroundHelpTranslations,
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
