/**
 * Holds a second table of interface phrases as one exported string, mostly commands, settings and
 * statuses for contacts, groups, chats, devices and attachments. It follows the same row shape as
 * the chat and member table: English first, then twelve translations in a fixed language order,
 * divided by vertical bars. The string carries no logic or state, so its meaning rests on each row
 * keeping its field count and order.
 */
export const interfaceTranslations = `
Accept request|接受申請|申請を承認|신청 수락|ยอมรับคำขอ|Aceptar solicitud|Aceitar solicitação|قبول الطلب|Accepter la demande|Anfrage annehmen|Принять заявку|Chấp nhận yêu cầu|Terima permintaan
Accepted|已接受|承認済み|수락됨|ยอมรับแล้ว|Aceptada|Aceita|تم القبول|Acceptée|Angenommen|Принято|Đã chấp nhận|Diterima
Active devices|使用中的裝置|使用中のデバイス|활성 기기|อุปกรณ์ที่ใช้งานอยู่|Dispositivos activos|Dispositivos ativos|الأجهزة النشطة|Appareils actifs|Aktive Geräte|Активные устройства|Thiết bị đang hoạt động|Perangkat aktif
Add|新增|追加|추가|เพิ่ม|Añadir|Adicionar|إضافة|Ajouter|Hinzufügen|Добавить|Thêm|Tambah
All chats marked as read|已將所有聊天標為已讀|すべてのチャットを既読にしました|모든 채팅을 읽음으로 표시했습니다|ทำเครื่องหมายทุกแชทว่าอ่านแล้ว|Todos los chats marcados como leídos|Todas as conversas marcadas como lidas|تم وضع علامة مقروء على كل الدردشات|Toutes les discussions sont marquées comme lues|Alle Chats als gelesen markiert|Все чаты прочитаны|Đã đánh dấu tất cả đoạn chat là đã đọc|Semua chat ditandai sudah dibaca
All members|所有成員|全員|모든 멤버|สมาชิกทุกคน|Todos los miembros|Todos os membros|كل الأعضاء|Tous les membres|Alle Mitglieder|Все участники|Tất cả thành viên|Semua anggota
Allowed|已允許|許可済み|허용됨|อนุญาตแล้ว|Permitido|Permitido|مسموح|Autorisé|Erlaubt|Разрешено|Được phép|Diizinkan
Allow camera|允許使用相機|カメラを許可|카메라 허용|อนุญาตให้ใช้กล้อง|Permitir cámara|Permitir câmera|السماح بالكاميرا|Autoriser l’appareil photo|Kamera erlauben|Разрешить камеру|Cho phép dùng camera|Izinkan kamera
Allow direct joining|允許直接加入|直接参加を許可|바로 가입 허용|อนุญาตให้เข้าร่วมได้ทันที|Permitir ingreso directo|Permitir entrada direta|السماح بالانضمام المباشر|Autoriser l’adhésion directe|Direkten Beitritt erlauben|Вступление без одобрения|Cho phép tham gia trực tiếp|Izinkan bergabung langsung
Allow username search|允許以使用者名稱搜尋|ユーザー名での検索を許可|사용자 이름 검색 허용|อนุญาตให้ค้นหาด้วยชื่อผู้ใช้|Permitir búsqueda por nombre de usuario|Permitir busca por nome de usuário|السماح بالبحث باسم المستخدم|Autoriser la recherche par nom d’utilisateur|Suche nach Benutzername erlauben|Разрешить поиск по имени пользователя|Cho phép tìm theo tên người dùng|Izinkan pencarian nama pengguna
Alphabetical|依字母順序|名前順|가나다순|ตามตัวอักษร|Alfabético|Ordem alfabética|أبجديًا|Alphabétique|Alphabetisch|По алфавиту|Theo bảng chữ cái|Menurut abjad
Approve join requests|入群須經核准|参加に承認が必要|가입 시 승인 필요|ต้องอนุมัติก่อนเข้าร่วม|Aprobar solicitudes de ingreso|Aprovar solicitações de entrada|الموافقة على طلبات الانضمام|Approuver les demandes d’adhésion|Beitrittsanfragen genehmigen|Вступление по заявкам|Duyệt yêu cầu tham gia|Setujui permintaan bergabung
Attachment|附件|添付ファイル|첨부 파일|ไฟล์แนบ|Archivo adjunto|Anexo|مرفق|Pièce jointe|Anhang|Вложение|Tệp đính kèm|Lampiran
Back to chat|返回聊天|チャットに戻る|채팅으로 돌아가기|กลับไปที่แชท|Volver al chat|Voltar à conversa|العودة إلى الدردشة|Retour à la discussion|Zurück zum Chat|Вернуться в чат|Quay lại đoạn chat|Kembali ke chat
Background online|背景連線|バックグラウンド接続|백그라운드 연결|การเชื่อมต่อเบื้องหลัง|Conexión en segundo plano|Conexão em segundo plano|الاتصال في الخلفية|Connexion en arrière-plan|Hintergrundverbindung|Фоновое подключение|Kết nối nền|Koneksi latar belakang
Battery optimization|電池效能最佳化|電池の最適化|배터리 최적화|การเพิ่มประสิทธิภาพแบตเตอรี่|Optimización de la batería|Otimização da bateria|تحسين استخدام البطارية|Optimisation de la batterie|Akku-Optimierung|Оптимизация батареи|Tối ưu hóa pin|Pengoptimalan baterai
Block user|封鎖使用者|ユーザーをブロック|사용자 차단|บล็อกผู้ใช้|Bloquear usuario|Bloquear usuário|حظر المستخدم|Bloquer l’utilisateur|Benutzer blockieren|Заблокировать|Chặn người dùng|Blokir pengguna
Block user?|封鎖使用者？|ユーザーをブロックしますか？|사용자를 차단할까요?|บล็อกผู้ใช้นี้หรือไม่|¿Bloquear usuario?|Bloquear usuário?|هل تريد حظر المستخدم؟|Bloquer l’utilisateur ?|Benutzer blockieren?|Заблокировать пользователя?|Chặn người dùng?|Blokir pengguna?
Blocked|已封鎖|ブロック済み|차단됨|ถูกบล็อก|Bloqueado|Bloqueado|محظور|Bloqué|Blockiert|Заблокировано|Đã chặn|Diblokir
Change folder icon|變更分組圖示|フォルダーアイコンを変更|폴더 아이콘 변경|เปลี่ยนไอคอนโฟลเดอร์|Cambiar icono de la carpeta|Alterar ícone da pasta|تغيير رمز المجلد|Changer l’icône du dossier|Ordnersymbol ändern|Сменить значок папки|Đổi biểu tượng thư mục|Ubah ikon folder
Change group nickname|變更群組暱稱|グループ内のニックネームを変更|그룹 닉네임 변경|เปลี่ยนชื่อเล่นในกลุ่ม|Cambiar apodo en el grupo|Alterar apelido no grupo|تغيير الاسم المستعار في المجموعة|Changer le surnom dans le groupe|Spitznamen in der Gruppe ändern|Изменить ник в группе|Đổi biệt danh trong nhóm|Ubah nama panggilan di grup
Change join rule|變更入群方式|参加ルールを変更|가입 규칙 변경|เปลี่ยนกฎการเข้าร่วม|Cambiar norma de ingreso|Alterar regra de entrada|تغيير قاعدة الانضمام|Modifier la règle d’adhésion|Beitrittsregel ändern|Изменить правило вступления|Đổi quy tắc tham gia|Ubah aturan bergabung
Change password|變更密碼|パスワードを変更|비밀번호 변경|เปลี่ยนรหัสผ่าน|Cambiar contraseña|Alterar senha|تغيير كلمة المرور|Changer le mot de passe|Passwort ändern|Изменить пароль|Đổi mật khẩu|Ubah kata sandi
Change photo|更換大頭貼|写真を変更|사진 변경|เปลี่ยนรูป|Cambiar foto|Alterar foto|تغيير الصورة|Changer la photo|Bild ändern|Сменить фото|Đổi ảnh|Ubah foto
Chat info|聊天資訊|チャット情報|채팅 정보|ข้อมูลแชท|Información del chat|Dados da conversa|معلومات الدردشة|Infos de la discussion|Chatinfo|Информация о чате|Thông tin đoạn chat|Info chat
Chat menu|聊天選單|チャットメニュー|채팅 메뉴|เมนูแชท|Menú de chats|Menu de conversas|قائمة الدردشات|Menu des discussions|Chatmenü|Меню чатов|Menu đoạn chat|Menu chat
Check again|重新核對|もう一度確認|다시 확인|ตรวจสอบอีกครั้ง|Comprobar de nuevo|Verificar novamente|التحقق مجددًا|Vérifier à nouveau|Erneut prüfen|Проверить ещё раз|Kiểm tra lại|Periksa lagi
Check and continue|檢查並繼續|確認して続ける|확인하고 계속|ตรวจสอบแล้วดำเนินการต่อ|Comprobar y continuar|Verificar e continuar|التحقق والمتابعة|Vérifier et continuer|Prüfen und fortfahren|Проверить и продолжить|Kiểm tra và tiếp tục|Periksa dan lanjutkan
Check connection|檢查連線|接続を確認|연결 확인|ตรวจสอบการเชื่อมต่อ|Comprobar conexión|Verificar conexão|التحقق من الاتصال|Vérifier la connexion|Verbindung prüfen|Проверить подключение|Kiểm tra kết nối|Periksa koneksi
Check result|核對結果|結果を確認|결과 확인|ตรวจสอบผล|Comprobar resultado|Verificar resultado|التحقق من النتيجة|Vérifier le résultat|Ergebnis prüfen|Проверить результат|Kiểm tra kết quả|Periksa hasil
Choose file|選擇檔案|ファイルを選択|파일 선택|เลือกไฟล์|Elegir archivo|Escolher arquivo|اختيار ملف|Choisir un fichier|Datei auswählen|Выбрать файл|Chọn tệp|Pilih file
Choose image|選擇照片|写真を選択|사진 선택|เลือกรูปภาพ|Elegir foto|Escolher foto|اختيار صورة|Choisir une photo|Foto auswählen|Выбрать фото|Chọn ảnh|Pilih foto
Choose video|選擇影片|動画を選択|동영상 선택|เลือกวิดีโอ|Elegir video|Escolher vídeo|اختيار فيديو|Choisir une vidéo|Video auswählen|Выбрать видео|Chọn video|Pilih video
Clear|清除|消去|지우기|ล้าง|Vaciar|Limpar|مسح|Effacer|Leeren|Очистить|Xóa|Bersihkan
Clear private name|清除備註名稱|自分用の名前を消去|나만 보는 이름 지우기|ล้างชื่อส่วนตัว|Borrar nombre privado|Limpar nome particular|مسح الاسم الخاص|Effacer le nom privé|Privaten Namen entfernen|Убрать личное имя|Xóa tên gợi nhớ|Hapus nama pribadi
Close emoji picker|收起表情符號|絵文字を閉じる|이모지 닫기|ปิดแผงอีโมจิ|Cerrar emojis|Fechar emojis|إغلاق الرموز التعبيرية|Fermer les emojis|Emoji-Auswahl schließen|Закрыть эмодзи|Đóng bảng emoji|Tutup emoji
Update available|有新版本|アップデートがあります|업데이트가 있습니다|มีอัปเดตใหม่|Actualización disponible|Atualização disponível|يتوفر تحديث|Mise à jour disponible|Update verfügbar|Доступно обновление|Có bản cập nhật mới|Pembaruan tersedia
Later|稍後|あとで|나중에|ภายหลัง|Más tarde|Mais tarde|لاحقًا|Plus tard|Später|Позже|Để sau|Nanti
`;
