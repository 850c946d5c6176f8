export const feedbackTranslations = `
Read time|已讀時間|既読時刻|읽은 시간|เวลาที่อ่าน|Hora de lectura|Horário de leitura|وقت القراءة|Heure de lecture|Gelesen um|Время прочтения|Thời gian đọc|Waktu dibaca
Read. Tap for the read time.|已讀。輕觸查看已讀時間。|既読。タップすると既読時刻を表示します。|읽음. 탭하면 읽은 시간이 표시됩니다.|อ่านแล้ว แตะเพื่อดูเวลาที่อ่าน|Leído. Toca para ver la hora de lectura.|Lida. Toque para ver o horário de leitura.|مقروءة. اضغط لعرض وقت القراءة.|Lu. Touchez pour voir l’heure de lecture.|Gelesen. Für die Uhrzeit tippen.|Прочитано. Нажмите, чтобы узнать время.|Đã đọc. Chạm để xem thời gian đọc.|Dibaca. Ketuk untuk melihat waktunya.
Received requests|已收到|受信済み|받음|ได้รับแล้ว|Recibido|Recebido|تم الاستلام|Reçu|Erhalten|Получено|Đã nhận|Permintaan masuk
Refresh|重新整理|更新|새로고침|รีเฟรช|Actualizar|Atualizar|تحديث|Actualiser|Aktualisieren|Обновить|Làm mới|Segarkan
Registration|註冊|新規登録|계정 등록|การลงทะเบียน|Registro|Cadastro|التسجيل|Inscription|Registrierung|Регистрация|Đăng ký|Pendaftaran
Registration closed|已關閉註冊|新規登録は停止中|계정 등록 불가|ปิดรับการลงทะเบียน|Registro cerrado|Cadastro fechado|التسجيل مغلق|Inscription fermée|Registrierung geschlossen|Регистрация закрыта|Đã đóng đăng ký|Pendaftaran ditutup
Reject request|拒絕申請|申請を拒否|신청 거절|ปฏิเสธคำขอ|Rechazar solicitud|Recusar solicitação|رفض الطلب|Refuser la demande|Anfrage ablehnen|Отклонить заявку|Từ chối yêu cầu|Tolak permintaan
Rejected|已拒絕|拒否済み|거절됨|ปฏิเสธแล้ว|Rechazada|Recusada|تم الرفض|Refusée|Abgelehnt|Отклонено|Đã từ chối|Ditolak
Release to cancel|放開以取消|指を離してキャンセル|놓으면 취소|ปล่อยเพื่อยกเลิก|Suelta para cancelar|Solte para cancelar|أفلِت للإلغاء|Relâchez pour annuler|Zum Abbrechen loslassen|Отпустите для отмены|Thả để hủy|Lepas untuk membatalkan
Reload chats|重新載入聊天|チャットを再読み込み|채팅 다시 불러오기|โหลดแชทใหม่|Recargar chats|Recarregar conversas|إعادة تحميل الدردشات|Recharger les discussions|Chats neu laden|Загрузить чаты заново|Tải lại đoạn chat|Muat ulang chat
Reload group info|重新載入群組資訊|グループ情報を再読み込み|그룹 정보 다시 불러오기|โหลดข้อมูลกลุ่มใหม่|Recargar información del grupo|Recarregar dados do grupo|إعادة تحميل معلومات المجموعة|Recharger les infos du groupe|Gruppeninfo neu laden|Загрузить информацию о группе заново|Tải lại thông tin nhóm|Muat ulang info grup
Reload members|重新載入成員|メンバーを再読み込み|멤버 다시 불러오기|โหลดสมาชิกใหม่|Recargar miembros|Recarregar membros|إعادة تحميل الأعضاء|Recharger les membres|Mitglieder neu laden|Загрузить участников заново|Tải lại thành viên|Muat ulang anggota
Reload requests|重新載入申請|申請を再読み込み|신청 다시 불러오기|โหลดคำขอใหม่|Recargar solicitudes|Recarregar solicitações|إعادة تحميل الطلبات|Recharger les demandes|Anfragen neu laden|Загрузить заявки заново|Tải lại yêu cầu|Muat ulang permintaan
Remove|移除|削除|제거|นำออก|Quitar|Remover|إزالة|Retirer|Entfernen|Убрать|Gỡ|Hapus
Remove admin role|取消管理員身分|管理者から外す|관리자 해제|ถอดจากผู้ดูแล|Quitar rol de administrador|Remover função de administrador|إزالة دور المشرف|Retirer le rôle d’administrateur|Adminrolle entziehen|Снять права администратора|Gỡ quyền quản trị viên|Cabut peran admin
Remove from group|移出群組|グループから外す|그룹에서 내보내기|นำออกจากกลุ่ม|Expulsar del grupo|Remover do grupo|إزالة من المجموعة|Retirer du groupe|Aus der Gruppe entfernen|Удалить из группы|Xóa khỏi nhóm|Keluarkan dari grup
Remove icon|移除圖示|アイコンを削除|아이콘 제거|นำไอคอนออก|Quitar icono|Remover ícone|إزالة الرمز|Retirer l’icône|Symbol entfernen|Убрать значок|Gỡ biểu tượng|Hapus ikon
Remove photo|移除大頭貼|写真を削除|사진 제거|นำรูปออก|Quitar foto|Remover foto|إزالة الصورة|Retirer la photo|Bild entfernen|Убрать фото|Gỡ ảnh|Hapus foto
Remove selection|移除選取項目|選択を解除|선택 해제|นำรายการที่เลือกออก|Quitar selección|Remover seleção|إزالة التحديد|Retirer la sélection|Auswahl entfernen|Снять выбор|Bỏ chọn|Hapus pilihan
Request details|申請詳細資料|申請の詳細|신청 세부정보|รายละเอียดคำขอ|Detalles de la solicitud|Detalhes da solicitação|تفاصيل الطلب|Détails de la demande|Anfragedetails|Подробности заявки|Chi tiết yêu cầu|Detail permintaan
Request message|申請訊息|申請メッセージ|신청 메시지|ข้อความแนบคำขอ|Mensaje de la solicitud|Mensagem da solicitação|رسالة الطلب|Message de la demande|Nachricht zur Anfrage|Сообщение к заявке|Lời nhắn yêu cầu|Pesan permintaan
Request message (optional)|申請訊息（選填）|申請メッセージ（任意）|신청 메시지 (선택 사항)|ข้อความแนบคำขอ (ไม่บังคับ)|Mensaje de la solicitud (opcional)|Mensagem da solicitação (opcional)|رسالة الطلب (اختيارية)|Message de la demande (facultatif)|Nachricht zur Anfrage (optional)|Сообщение к заявке (необязательно)|Lời nhắn yêu cầu (không bắt buộc)|Pesan permintaan (opsional)
Request sent|已送出申請|申請を送信しました|신청을 보냈습니다|ส่งคำขอแล้ว|Solicitud enviada|Solicitação enviada|تم إرسال الطلب|Demande envoyée|Anfrage gesendet|Заявка отправлена|Đã gửi lời mời|Permintaan terkirim
Request status|申請狀態|申請の状態|신청 상태|สถานะคำขอ|Estado de la solicitud|Status da solicitação|حالة الطلب|État de la demande|Status der Anfrage|Статус заявки|Trạng thái yêu cầu|Status permintaan
Request unavailable|無法查看此申請|この申請は表示できません|신청을 볼 수 없음|ดูคำขอนี้ไม่ได้|Solicitud no disponible|Solicitação indisponível|الطلب غير متاح|Demande indisponible|Anfrage nicht verfügbar|Заявка недоступна|Không xem được yêu cầu|Permintaan tidak tersedia
Requested at|申請時間|申請日時|신청 시간|เวลาที่ขอ|Solicitada el|Solicitada em|وقت الطلب|Demandée le|Angefragt am|Время подачи|Thời gian yêu cầu|Diminta pada
Requests unavailable|目前無法查看申請|申請を表示できません|신청 목록을 볼 수 없음|ดูคำขอไม่ได้ในขณะนี้|Solicitudes no disponibles|Solicitações indisponíveis|الطلبات غير متاحة|Demandes indisponibles|Anfragen nicht verfügbar|Заявки недоступны|Không xem được các yêu cầu|Daftar permintaan tidak tersedia
Restore unsent draft|還原未傳送的草稿|未送信の下書きを復元|보내지 않은 초안 복원|กู้คืนฉบับร่างที่ยังไม่ได้ส่ง|Restaurar borrador sin enviar|Restaurar rascunho não enviado|استعادة المسودة غير المرسلة|Restaurer le brouillon non envoyé|Ungesendeten Entwurf wiederherstellen|Восстановить неотправленный черновик|Khôi phục bản nháp chưa gửi|Pulihkan draf belum terkirim
Result to check|結果待核對|結果の確認待ち|결과 확인 필요|รอตรวจสอบผล|Resultado por comprobar|Resultado a verificar|نتيجة بحاجة إلى تحقق|Résultat à vérifier|Ergebnis noch zu prüfen|Нужно проверить результат|Kết quả cần kiểm tra|Hasil perlu diperiksa
Result unknown|結果不明|結果は不明です|결과를 알 수 없음|ไม่ทราบผล|Resultado desconocido|Resultado desconhecido|النتيجة غير معروفة|Résultat inconnu|Ergebnis unbekannt|Результат неизвестен|Chưa rõ kết quả|Hasil tidak diketahui
Retry saving|重試儲存|もう一度保存|저장 다시 시도|ลองบันทึกอีกครั้ง|Reintentar guardado|Tentar salvar novamente|إعادة محاولة الحفظ|Réessayer l’enregistrement|Erneut speichern|Повторить сохранение|Thử lưu lại|Coba simpan lagi
Retry send|重試傳送|もう一度送信|다시 보내기|ลองส่งอีกครั้ง|Reintentar envío|Tentar enviar novamente|إعادة محاولة الإرسال|Réessayer l’envoi|Erneut senden|Повторить отправку|Thử gửi lại|Coba kirim lagi
Retry sign out|重試登出|もう一度ログアウト|로그아웃 다시 시도|ลองออกจากระบบอีกครั้ง|Reintentar cierre de sesión|Tentar sair novamente|إعادة محاولة تسجيل الخروج|Réessayer la déconnexion|Erneut abmelden|Повторить выход|Thử đăng xuất lại|Coba keluar lagi
Review message|審核說明|審査メッセージ|검토 메시지|ข้อความการพิจารณา|Mensaje de revisión|Mensagem de análise|رسالة المراجعة|Commentaire de la décision|Kommentar zur Entscheidung|Комментарий к решению|Lời nhắn xét duyệt|Pesan peninjauan
Review message (optional)|審核說明（選填）|審査メッセージ（任意）|검토 메시지 (선택 사항)|ข้อความการพิจารณา (ไม่บังคับ)|Mensaje de revisión (opcional)|Mensagem de análise (opcional)|رسالة المراجعة (اختيارية)|Commentaire de la décision (facultatif)|Kommentar zur Entscheidung (optional)|Комментарий к решению (необязательно)|Lời nhắn xét duyệt (không bắt buộc)|Pesan peninjauan (opsional)
Save changes|儲存變更|変更を保存|변경 사항 저장|บันทึกการเปลี่ยนแปลง|Guardar cambios|Salvar alterações|حفظ التغييرات|Enregistrer les modifications|Änderungen speichern|Сохранить изменения|Lưu thay đổi|Simpan perubahan
Save photo|儲存大頭貼|写真を保存|사진 저장|บันทึกรูป|Guardar foto|Salvar foto|حفظ الصورة|Enregistrer la photo|Bild speichern|Сохранить фото|Lưu ảnh|Simpan foto
Save to device|儲存到裝置|デバイスに保存|기기에 저장|บันทึกลงอุปกรณ์|Guardar en el dispositivo|Salvar no dispositivo|حفظ على الجهاز|Enregistrer sur l’appareil|Auf Gerät speichern|Сохранить на устройство|Lưu vào thiết bị|Simpan ke perangkat
Saved drafts|已儲存的草稿|保存した下書き|저장된 초안|ฉบับร่างที่บันทึกไว้|Borradores guardados|Rascunhos salvos|المسودات المحفوظة|Brouillons enregistrés|Gespeicherte Entwürfe|Сохранённые черновики|Bản nháp đã lưu|Draf tersimpan
Saved to device.|已儲存到裝置。|デバイスに保存しました。|기기에 저장했습니다.|บันทึกลงอุปกรณ์แล้ว|Guardado en el dispositivo.|Salvo no dispositivo.|تم الحفظ على الجهاز.|Enregistré sur l’appareil.|Auf dem Gerät gespeichert.|Сохранено на устройстве.|Đã lưu vào thiết bị.|Tersimpan di perangkat.
Saving…|正在儲存…|保存中…|저장 중…|กำลังบันทึก…|Guardando…|Salvando…|جارٍ الحفظ…|Enregistrement…|Wird gespeichert…|Сохранение…|Đang lưu…|Menyimpan…
Scan again|重新掃描|もう一度スキャン|다시 스캔|สแกนอีกครั้ง|Escanear de nuevo|Escanear novamente|المسح مجددًا|Scanner à nouveau|Erneut scannen|Сканировать ещё раз|Quét lại|Pindai lagi
Search chats|搜尋聊天|チャットを検索|채팅 검색|ค้นหาแชท|Buscar chats|Buscar conversas|البحث في الدردشات|Rechercher des discussions|Chats durchsuchen|Поиск чатов|Tìm đoạn chat|Cari chat
Selected|已選取|選択済み|선택됨|เลือกแล้ว|Seleccionados|Selecionadas|المحددة|Sélectionnées|Ausgewählt|Выбранные|Đã chọn|Dipilih
, selected|，已選取|、選択済み|, 선택됨|, เลือกแล้ว|, Seleccionado|, Selecionada|، محددة|, Sélectionné|, Ausgewählt|, Выбрано|, Đã chọn|, Dipilih
Selection cancelled.|已取消選擇。|選択をキャンセルしました。|선택을 취소했습니다.|ยกเลิกการเลือกแล้ว|Selección cancelada.|Seleção cancelada.|تم إلغاء التحديد.|Sélection annulée.|Auswahl abgebrochen.|Выбор отменён.|Đã hủy lựa chọn.|Pilihan dibatalkan.
Send friend request|傳送好友申請|友だち申請を送信|친구 신청 보내기|ส่งคำขอเป็นเพื่อน|Enviar solicitud de amistad|Enviar solicitação de amizade|إرسال طلب صداقة|Envoyer une demande d’ami|Freundschaftsanfrage senden|Отправить заявку в друзья|Gửi lời mời kết bạn|Kirim permintaan pertemanan
`;
