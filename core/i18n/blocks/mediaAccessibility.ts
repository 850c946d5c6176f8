/**
 * Supplies the zoom level text, where {value0} stands for the number alone because the percent
 * sign is already in the phrase: 150 gives "Zoom 150%".
 */
export const mediaAccessibilityTranslations = `
Zoom {value0}%
`;
