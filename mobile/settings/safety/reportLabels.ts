import type { ReportReason, SafetyReport } from "../../../core/api/safetyRecords";
import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual } from "../../../core/i18n/localizedText";

/** In the order in which a report offers them. */
export const REPORT_REASON_LABELS: Readonly<Record<ReportReason, LocalizedText>> = {
  harassment: bilingual("骚扰或欺凌", "Harassment"),
  hate: bilingual("仇恨言论", "Hate speech"),
  sexual: bilingual("色情内容", "Sexual content"),
  child_safety: bilingual("儿童安全", "Child safety"),
  violence: bilingual("暴力或威胁", "Violence or threats"),
  fraud: bilingual("诈骗", "Fraud"),
  spam: bilingual("垃圾信息", "Spam"),
  other: bilingual("其他", "Other"),
};

export const REPORT_STATUS_LABELS: Readonly<Record<SafetyReport["status"], LocalizedText>> = {
  open: bilingual("已受理", "Report received"),
  reviewing: bilingual("审核中", "Under review"),
  processing: bilingual("处理中", "Processing"),
  resolved: bilingual("已处理", "Resolved"),
  dismissed: bilingual("未发现违规", "No violation found"),
};
