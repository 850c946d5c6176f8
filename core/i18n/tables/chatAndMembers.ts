/**
 * Holds one multi-line string that works as a translation table for chat, message, member and
 * request wording. Each row is one phrase, with the English text first and twelve translations
 * after it, separated by vertical bars. The languages are known only by position: English,
 * Traditional Chinese, Japanese, Korean, Thai, Spanish, Portuguese, Arabic, French, German,
 * Russian, Vietnamese, Indonesian. Nothing is computed here; the module exports plain text, so a
 * row becomes a lookup entry only once the string is cut at line breaks and then at bars.
 */
export const stateTranslations = `
Last seen|最後上線時間|最終オンライン|마지막 접속|ออนไลน์ล่าสุด|Última conexión|Visto por último|آخر ظهور|Dernière connexion|Zuletzt online|По последнему визиту|Lần cuối trực tuyến|Terakhir dilihat
Latest request|最近的申請|最新の申請|최근 신청|คำขอล่าสุด|Última solicitud|Última solicitação|أحدث طلب|Dernière demande|Neueste Anfrage|Последняя заявка|Yêu cầu gần nhất|Permintaan terbaru
Leave group|退出群組|グループを退会|그룹 나가기|ออกจากกลุ่ม|Salir del grupo|Sair do grupo|مغادرة المجموعة|Quitter le groupe|Gruppe verlassen|Выйти из группы|Rời nhóm|Keluar dari grup
Leave group?|退出群組？|グループを退会しますか？|그룹에서 나갈까요?|ออกจากกลุ่มหรือไม่|¿Salir del grupo?|Sair do grupo?|هل تريد مغادرة المجموعة؟|Quitter le groupe ?|Gruppe verlassen?|Выйти из группы?|Rời nhóm?|Keluar dari grup?
Load earlier history|載入更早的記錄|以前の履歴を読み込む|이전 기록 불러오기|โหลดประวัติก่อนหน้า|Cargar historial anterior|Carregar histórico anterior|تحميل السجل الأقدم|Charger l’historique précédent|Älteren Verlauf laden|Загрузить более раннюю историю|Tải lịch sử cũ hơn|Muat riwayat sebelumnya
Load earlier messages|載入更早的訊息|以前のメッセージを読み込む|이전 메시지 불러오기|โหลดข้อความก่อนหน้า|Cargar mensajes anteriores|Carregar mensagens anteriores|تحميل الرسائل الأقدم|Charger les messages précédents|Ältere Nachrichten laden|Загрузить более ранние сообщения|Tải tin nhắn cũ hơn|Muat pesan sebelumnya
Load more|載入更多|さらに読み込む|더 불러오기|โหลดเพิ่ม|Cargar más|Carregar mais|تحميل المزيد|Charger plus|Mehr laden|Загрузить ещё|Tải thêm|Muat lainnya
Load more chats|載入更多聊天|チャットをさらに読み込む|채팅 더 불러오기|โหลดแชทเพิ่ม|Cargar más chats|Carregar mais conversas|تحميل المزيد من الدردشات|Charger plus de discussions|Mehr Chats laden|Загрузить ещё чаты|Tải thêm đoạn chat|Muat chat lainnya
Load more requests|載入更多申請|申請をさらに読み込む|신청 더 불러오기|โหลดคำขอเพิ่ม|Cargar más solicitudes|Carregar mais solicitações|تحميل المزيد من الطلبات|Charger plus de demandes|Mehr Anfragen laden|Загрузить ещё заявки|Tải thêm yêu cầu|Muat permintaan lainnya
Loading…|正在載入…|読み込み中…|불러오는 중…|กำลังโหลด…|Cargando…|Carregando…|جارٍ التحميل…|Chargement…|Wird geladen…|Загрузка…|Đang tải…|Memuat…
Local connection diagnostics|本機連線診斷|このデバイスの接続診断|로컬 연결 진단|การวินิจฉัยการเชื่อมต่อในเครื่อง|Diagnóstico local de conexión|Diagnóstico local de conexão|تشخيص الاتصال المحلي|Diagnostic de connexion local|Lokale Verbindungsdiagnose|Локальная диагностика подключения|Chẩn đoán kết nối trên thiết bị|Diagnostik koneksi lokal
Lock-screen alerts|鎖定畫面提醒|ロック画面の通知|잠금 화면 알림|การแจ้งเตือนบนหน้าจอล็อก|Avisos en pantalla bloqueada|Alertas na tela de bloqueio|تنبيهات شاشة القفل|Alertes sur l’écran verrouillé|Sperrbildschirm-Hinweise|Оповещения на экране блокировки|Thông báo trên màn hình khóa|Notifikasi layar kunci
Log out of this account?|登出此帳號？|このアカウントからログアウトしますか？|이 계정에서 로그아웃할까요?|ออกจากระบบบัญชีนี้หรือไม่|¿Cerrar sesión en esta cuenta?|Sair desta conta?|هل تريد تسجيل الخروج من هذا الحساب؟|Se déconnecter de ce compte ?|Von diesem Konto abmelden?|Выйти из этого аккаунта?|Đăng xuất khỏi tài khoản này?|Keluar dari akun ini?
Make admin|設為管理員|管理者にする|관리자로 지정|ตั้งเป็นผู้ดูแล|Hacer administrador|Tornar administrador|تعيين كمشرف|Nommer administrateur|Zum Admin machen|Назначить администратором|Đặt làm quản trị viên|Jadikan admin
Manage|管理|管理|관리|จัดการ|Gestionar|Gerenciar|إدارة|Gérer|Verwalten|Управление|Quản lý|Kelola
Mark as read|標為已讀|既読にする|읽음으로 표시|ทำเครื่องหมายว่าอ่านแล้ว|Marcar como leído|Marcar como lida|وضع علامة مقروء|Marquer comme lu|Als gelesen markieren|Отметить прочитанным|Đánh dấu đã đọc|Tandai sudah dibaca
Member info|成員資訊|メンバー情報|멤버 정보|ข้อมูลสมาชิก|Información del miembro|Dados do membro|معلومات العضو|Infos du membre|Mitgliedsinfo|Информация об участнике|Thông tin thành viên|Info anggota
Mention a member|提及成員|メンバーにメンション|멤버 멘션|กล่าวถึงสมาชิก|Mencionar a un miembro|Mencionar um membro|الإشارة إلى عضو|Mentionner un membre|Mitglied erwähnen|Упомянуть участника|Nhắc đến thành viên|Sebut anggota
Mentioned members|提及的成員|メンションするメンバー|멘션한 멤버|สมาชิกที่กล่าวถึง|Miembros mencionados|Membros mencionados|الأعضاء المشار إليهم|Membres mentionnés|Erwähnte Mitglieder|Упомянутые участники|Thành viên được nhắc đến|Anggota yang disebut
Message actions|訊息操作|メッセージの操作|메시지 작업|การดำเนินการกับข้อความ|Acciones del mensaje|Ações da mensagem|إجراءات الرسالة|Actions du message|Nachrichtenaktionen|Действия с сообщением|Thao tác với tin nhắn|Tindakan pesan
Message preview|訊息預覽|メッセージのプレビュー|메시지 미리보기|ตัวอย่างข้อความ|Vista previa de mensajes|Prévia da mensagem|معاينة الرسالة|Aperçu des messages|Nachrichtenvorschau|Предпросмотр сообщений|Xem trước tin nhắn|Pratinjau pesan
Message revoked|訊息已收回|送信が取り消されました|전송 취소된 메시지|ยกเลิกการส่งข้อความแล้ว|Mensaje retirado|Mensagem retirada|تم سحب الرسالة|Message retiré|Nachricht zurückgezogen|Сообщение отозвано|Tin nhắn đã thu hồi|Pesan ditarik
Message text size|訊息文字大小|メッセージの文字サイズ|메시지 글자 크기|ขนาดตัวอักษรของข้อความ|Tamaño del texto de los mensajes|Tamanho do texto das mensagens|حجم نص الرسائل|Taille du texte des messages|Textgröße der Nachrichten|Размер текста сообщений|Cỡ chữ tin nhắn|Ukuran teks pesan
More members|更多成員|ほかのメンバー|멤버 더 보기|สมาชิกเพิ่มเติม|Más miembros|Mais membros|المزيد من الأعضاء|Plus de membres|Weitere Mitglieder|Ещё участники|Các thành viên khác|Anggota lainnya
Move down|下移|下へ移動|아래로 이동|เลื่อนลง|Bajar|Mover para baixo|تحريك لأسفل|Descendre|Nach unten|Ниже|Chuyển xuống|Pindah ke bawah
Move up|上移|上へ移動|위로 이동|เลื่อนขึ้น|Subir|Mover para cima|تحريك لأعلى|Monter|Nach oben|Выше|Chuyển lên|Pindah ke atas
Muted|已靜音|ミュート中|알림 꺼짐|ปิดเสียงแล้ว|Silenciado|Silenciada|مكتومة|En sourdine|Stummgeschaltet|Без звука|Đã tắt tiếng|Disenyapkan
My group nickname|我的群組暱稱|グループでの自分のニックネーム|내 그룹 닉네임|ชื่อเล่นของฉันในกลุ่ม|Mi apodo en el grupo|Meu apelido no grupo|اسمي المستعار في المجموعة|Mon surnom dans le groupe|Mein Spitzname in der Gruppe|Мой ник в группе|Biệt danh của tôi trong nhóm|Nama panggilan saya di grup
My join requests|我的入群申請|自分の参加申請|내 가입 신청|คำขอเข้าร่วมของฉัน|Mis solicitudes de ingreso|Minhas solicitações de entrada|طلبات الانضمام الخاصة بي|Mes demandes d’adhésion|Meine Beitrittsanfragen|Мои заявки на вступление|Yêu cầu tham gia của tôi|Permintaan bergabung saya
My requests|我的申請|自分の申請|내 신청|คำขอของฉัน|Mis solicitudes|Minhas solicitações|طلباتي|Mes demandes|Meine Anfragen|Мои заявки|Yêu cầu của tôi|Permintaan saya
New|新增|新規|새로 만들기|สร้างใหม่|Nuevo|Novo|جديد|Nouveau|Neu|Создать|Tạo mới|Baru
New message|新訊息|新しいメッセージ|새 메시지|ข้อความใหม่|Nuevo mensaje|Nova mensagem|رسالة جديدة|Nouveau message|Neue Nachricht|Новое сообщение|Tin nhắn mới|Pesan baru
New password|新密碼|新しいパスワード|새 비밀번호|รหัสผ่านใหม่|Nueva contraseña|Nova senha|كلمة المرور الجديدة|Nouveau mot de passe|Neues Passwort|Новый пароль|Mật khẩu mới|Kata sandi baru
Next|下一頁|次へ|다음|ถัดไป|Siguiente|Próxima|التالي|Suivant|Nächste Seite|Следующая страница|Tiếp|Berikutnya
Previous|上一頁|前へ|이전|ก่อนหน้า|Anterior|Anterior|السابق|Précédent|Vorherige Seite|Предыдущая страница|Trước|Sebelumnya
Not selected|未選取|未選択|선택 안 됨|ไม่ได้เลือก|No seleccionado|Não selecionada|غير محددة|Non sélectionné|Nicht ausgewählt|Не выбрано|Chưa chọn|Tidak dipilih
Not set|未設定|未設定|설정 안 됨|ไม่ได้ตั้งค่า|Sin definir|Não definido|غير معيّن|Non défini|Nicht festgelegt|Не задано|Chưa đặt|Belum diatur
Not confirmed|尚未確認|未確認|확인되지 않음|ยังไม่ได้รับการยืนยัน|Sin confirmar|Não confirmado|غير مؤكد|Non confirmé|Unbestätigt|Не подтверждено|Chưa được xác nhận|Belum terkonfirmasi
Not a member|尚未加入|未参加|멤버가 아님|ไม่ได้เป็นสมาชิก|Fuera del grupo|Não é membro|غير منضم|Non membre|Kein Mitglied|Не участник|Chưa tham gia|Bukan anggota
Not a friend|不是好友|友だちではありません|친구가 아님|ไม่ใช่เพื่อน|No es tu amigo|Não é seu amigo|ليس صديقًا|Pas un ami|Kein Freund|Не в друзьях|Chưa là bạn bè|Bukan teman
Not requested|尚未要求|未リクエスト|요청하지 않음|ยังไม่ได้ขอ|Sin solicitar|Não solicitado|لم يُطلب بعد|Non demandé|Nicht angefragt|Не запрошено|Chưa yêu cầu|Belum diminta
OK|好|OK|확인|ตกลง|OK|OK|حسنًا|OK|OK|ОК|OK|OK
Open group chat|開啟群組聊天|グループチャットを開く|그룹 채팅 열기|เปิดแชทกลุ่ม|Abrir chat del grupo|Abrir conversa do grupo|فتح دردشة المجموعة|Ouvrir la discussion du groupe|Gruppenchat öffnen|Открыть групповой чат|Mở nhóm chat|Buka chat grup
Open registration|開放註冊|新規登録を受付中|누구나 등록 가능|เปิดให้ลงทะเบียน|Registro abierto|Cadastro aberto|التسجيل مفتوح|Inscription ouverte|Registrierung offen|Регистрация открыта|Đang mở đăng ký|Pendaftaran dibuka
Pending|待處理|保留中|대기 중|รอดำเนินการ|Pendiente|Pendente|قيد الانتظار|En attente|Ausstehend|В ожидании|Đang chờ|Tertunda
Permissions|權限|権限|권한|สิทธิ์|Permisos|Permissões|الأذونات|Autorisations|Berechtigungen|Разрешения|Quyền|Izin
Preview|預覽|プレビュー|미리보기|ดูตัวอย่าง|Vista previa|Prévia|معاينة|Aperçu|Vorschau|Предпросмотр|Xem trước|Pratinjau
Private name|備註名稱|自分用の名前|나만 보는 이름|ชื่อส่วนตัว|Nombre privado|Nome particular|الاسم الخاص|Nom privé|Privater Name|Личное имя|Tên gợi nhớ|Nama pribadi
Quoted message|引用的訊息|引用メッセージ|인용한 메시지|ข้อความที่อ้างอิง|Mensaje citado|Mensagem citada|الرسالة المقتبسة|Message cité|Zitierte Nachricht|Цитируемое сообщение|Tin nhắn được trích dẫn|Pesan yang dikutip
`;
