export const mediaAccessibilityTranslations = `
Zoom {value0}%|縮放 {value0}%|倍率 {value0}%|배율 {value0}%|ซูม {value0}%|Zoom {value0}%|Zoom {value0}%|التكبير {value0}%|Zoom {value0} %|Zoom {value0} %|Масштаб {value0}%|Thu phóng {value0}%|Zoom {value0}%
Stop Recording|停止錄影|撮影を停止|촬영 중지|หยุดถ่าย|Detener grabación|Parar gravação|إيقاف التصوير|Arrêter l’enregistrement|Aufnahme beenden|Остановить съёмку|Dừng quay|Berhenti merekam
Retake|重新拍攝|撮り直す|다시 찍기|ถ่ายใหม่|Repetir|Refazer|إعادة الالتقاط|Reprendre|Neu aufnehmen|Переснять|Chụp lại|Ambil ulang
Use|使用|使用する|사용|ใช้|Usar|Usar|استخدام|Utiliser|Verwenden|Использовать|Dùng|Gunakan
`;
