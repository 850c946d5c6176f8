import { accountFeedbackTranslations } from "./tables/accountFeedback";
import { actionTranslations } from "./tables/action";
import { backgroundHelpTranslations } from "./tables/backgroundHelp";
import { commonTranslations } from "./tables/common";
import { confirmationTranslations } from "./tables/confirmation";
import { connectionTranslations } from "./tables/connection";
import { controlTranslations } from "./tables/control";
import { diagnosticTranslations } from "./tables/diagnostic";
import { directoryTranslations } from "./tables/directory";
import { directoryHelpTranslations } from "./tables/directoryHelp";
import { emptyTranslations } from "./tables/empty";
import { errorTranslations } from "./tables/error";
import { extraTranslations } from "./tables/extra";
import { feedbackTranslations } from "./tables/feedback";
import { groupHelpTranslations } from "./tables/groupHelp";
import { groupWorkflowTranslations } from "./tables/groupWorkflow";
import { helpTranslations } from "./tables/help";
import { identityTranslations } from "./tables/identity";
import { interfaceTranslations } from "./tables/interface";
import { loadingTranslations } from "./tables/loading";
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
import { progressTranslations } from "./tables/progress";
import { recoveryHelpTranslations } from "./tables/recoveryHelp";
import { requestHelpTranslations } from "./tables/requestHelp";
import { safetyContextTranslations, safetyFeedbackTranslations } from "./tables/safetyFeedback";
import { settingsTranslations } from "./tables/settings";
import { settingsPolicyTranslations } from "./tables/settingsPolicy";
import { stateTranslations } from "./tables/state";
import { templateTranslations } from "./tables/template";
import { workflowResultTranslations } from "./tables/workflowResult";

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
