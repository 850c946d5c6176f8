export const mediaAccessibilityTranslations = `
Zoom {value0}%|縮放 {value0}%|倍率 {value0}%|배율 {value0}%|ซูม {value0}%|Zoom {value0}%|Zoom {value0}%|التكبير {value0}%|Zoom {value0} %|Zoom {value0} %|Масштаб {value0}%|Thu phóng {value0}%|Zoom {value0}%
`;
