/**
 * Holds the broadest of the three phrase tables: navigation, sign-in, settings, common buttons,
 * group management, message types and message actions. It is a single exported string in the
 * layout of the other two, with one phrase per line, English in front and twelve translations
 * behind it in a fixed order. The three tables can be read by the same splitting steps, and no
 * English phrase occurs in more than one of them, so their rows can be merged without one
 * replacing another.
 */
export const commonTranslations = `
Chats|聊天|チャット|채팅|แชท|Chats|Conversas|الدردشات|Discussions|Chats|Чаты|Đoạn chat|Chat
Display name or username|顯示名稱或使用者名稱|表示名またはユーザー名|표시 이름 또는 사용자 이름|ชื่อที่แสดงหรือชื่อผู้ใช้|Nombre visible o de usuario|Nome de exibição ou de usuário|الاسم المعروض أو اسم المستخدم|Nom affiché ou nom d’utilisateur|Anzeigename oder Benutzername|Отображаемое имя или имя пользователя|Tên hiển thị hoặc tên người dùng|Nama tampilan atau nama pengguna
You can sign in with your display name. Choose one that is available on this server.|你可以用顯示名稱登入。請選擇此伺服器上尚未使用的名稱。|表示名でログインできます。このサーバーでまだ使われていない名前を選んでください。|표시 이름으로 로그인할 수 있습니다. 이 서버에서 아직 사용되지 않은 이름을 선택하세요.|คุณใช้ชื่อที่แสดงเข้าสู่ระบบได้ เลือกชื่อที่ยังไม่มีใครใช้บนเซิร์ฟเวอร์นี้|Puedes iniciar sesión con tu nombre visible. Elige uno que esté disponible en este servidor.|Você pode entrar com seu nome de exibição. Escolha um que esteja disponível neste servidor.|يمكنك تسجيل الدخول باسمك المعروض. اختر اسمًا متاحًا على هذا الخادم.|Vous pouvez vous connecter avec votre nom affiché. Choisissez-en un qui soit disponible sur ce serveur.|Du kannst dich mit deinem Anzeigenamen anmelden. Wähle einen, der auf diesem Server noch frei ist.|Вы можете входить по отображаемому имени. Выберите имя, свободное на этом сервере.|Bạn có thể đăng nhập bằng tên hiển thị. Hãy chọn tên chưa có ai dùng trên máy chủ này.|Anda dapat masuk dengan nama tampilan. Pilih nama yang masih tersedia di server ini.
This display name is already in use. Choose another.|此顯示名稱已有人使用。請換一個。|この表示名はすでに使われています。別の名前を選んでください。|이미 사용 중인 표시 이름입니다. 다른 이름을 선택하세요.|ชื่อที่แสดงนี้มีผู้ใช้แล้ว โปรดเลือกชื่ออื่น|Este nombre visible ya está en uso. Elige otro.|Este nome de exibição já está em uso. Escolha outro.|هذا الاسم المعروض مستخدم بالفعل. اختر اسمًا آخر.|Ce nom affiché est déjà utilisé. Choisissez-en un autre.|Dieser Anzeigename ist schon vergeben. Wähle einen anderen.|Это отображаемое имя уже занято. Выберите другое.|Tên hiển thị này đã có người dùng. Hãy chọn tên khác.|Nama tampilan ini sudah dipakai. Pilih yang lain.
Contacts|聯絡人|連絡先|연락처|ผู้ติดต่อ|Contactos|Contatos|جهات الاتصال|Contacts|Kontakte|Контакты|Danh bạ|Kontak
Settings|設定|設定|설정|การตั้งค่า|Ajustes|Configurações|الإعدادات|Paramètres|Einstellungen|Настройки|Cài đặt|Pengaturan
Syncing|正在同步|同期中|동기화 중|กำลังซิงค์|Sincronizando|Sincronizando|جارٍ المزامنة|Synchronisation|Wird synchronisiert|Синхронизация|Đang đồng bộ|Menyinkronkan
Language|語言|言語|언어|ภาษา|Idioma|Idioma|اللغة|Langue|Sprache|Язык|Ngôn ngữ|Bahasa
System|跟隨系統|システムに合わせる|시스템 설정 따름|ตามระบบ|Según el sistema|Padrão do sistema|حسب النظام|Selon le système|Wie System|Как в системе|Theo hệ thống|Ikuti sistem
Back|返回|戻る|뒤로|กลับ|Atrás|Voltar|رجوع|Retour|Zurück|Назад|Quay lại|Kembali
Cancel|取消|キャンセル|취소|ยกเลิก|Cancelar|Cancelar|إلغاء|Annuler|Abbrechen|Отмена|Hủy|Batal
Save|儲存|保存|저장|บันทึก|Guardar|Salvar|حفظ|Enregistrer|Speichern|Сохранить|Lưu|Simpan
Done|完成|完了|완료|เสร็จ|Listo|Concluir|تم|Terminé|Fertig|Готово|Xong|Selesai
Confirm|確認|確認|확인|ยืนยัน|Confirmar|Confirmar|تأكيد|Confirmer|Bestätigen|Подтвердить|Xác nhận|Konfirmasi
Delete|刪除|削除|삭제|ลบ|Eliminar|Apagar|حذف|Supprimer|Löschen|Удалить|Xóa|Hapus
Close|關閉|閉じる|닫기|ปิด|Cerrar|Fechar|إغلاق|Fermer|Schließen|Закрыть|Đóng|Tutup
Search|搜尋|検索|검색|ค้นหา|Buscar|Buscar|بحث|Rechercher|Suchen|Поиск|Tìm kiếm|Cari
Send|傳送|送信|보내기|ส่ง|Enviar|Enviar|إرسال|Envoyer|Senden|Отправить|Gửi|Kirim
Send message|傳送訊息|メッセージを送信|메시지 보내기|ส่งข้อความ|Enviar mensaje|Enviar mensagem|إرسال رسالة|Envoyer un message|Nachricht senden|Отправить сообщение|Gửi tin nhắn|Kirim pesan
Add friend|加好友|友だちを追加|친구 추가|เพิ่มเพื่อน|Añadir amigo|Adicionar amigo|إضافة صديق|Ajouter un ami|Freund hinzufügen|Добавить в друзья|Thêm bạn|Tambah teman
New group|新增群組|新しいグループ|새 그룹|กลุ่มใหม่|Nuevo grupo|Novo grupo|مجموعة جديدة|Nouveau groupe|Neue Gruppe|Новая группа|Nhóm mới|Grup baru
New folder|新建分組|新しいフォルダー|새 폴더|โฟลเดอร์ใหม่|Nueva carpeta|Nova pasta|مجلد جديد|Nouveau dossier|Neuer Ordner|Новая папка|Thư mục mới|Folder baru
All|全部|すべて|전체|ทั้งหมด|Todos|Todas|الكل|Toutes|Alle|Все|Tất cả|Semua
Unread|未讀|未読|읽지 않음|ยังไม่ได้อ่าน|No leídos|Não lidas|غير مقروءة|Non lues|Ungelesen|Непрочитанные|Chưa đọc|Belum dibaca
Favorites|我的最愛|お気に入り|즐겨찾기|รายการโปรด|Favoritos|Favoritos|المفضلة|Favoris|Favoriten|Избранное|Yêu thích|Favorit
Groups|群組|グループ|그룹|กลุ่ม|Grupos|Grupos|المجموعات|Groupes|Gruppen|Группы|Nhóm|Grup
Group|群組|グループ|그룹|กลุ่ม|Grupo|Grupo|مجموعة|Groupe|Gruppe|Группа|Nhóm|Grup
Folders|分組|フォルダー|폴더|โฟลเดอร์|Carpetas|Pastas|المجلدات|Dossiers|Ordner|Папки|Thư mục|Folder
Mark all as read|全部標為已讀|すべて既読にする|모두 읽음으로 표시|ทำเครื่องหมายว่าอ่านแล้วทั้งหมด|Marcar todo como leído|Marcar tudo como lido|وضع علامة مقروء على الكل|Tout marquer comme lu|Alle als gelesen markieren|Прочитать все|Đánh dấu tất cả đã đọc|Tandai semua sudah dibaca
Select chats|選擇聊天|チャットを選択|채팅 선택|เลือกแชท|Seleccionar chats|Selecionar conversas|تحديد الدردشات|Sélectionner des discussions|Chats auswählen|Выбрать чаты|Chọn đoạn chat|Pilih chat
Privacy & Security|隱私與安全|プライバシーとセキュリティ|개인정보 및 보안|ความเป็นส่วนตัวและความปลอดภัย|Privacidad y seguridad|Privacidade e segurança|الخصوصية والأمان|Confidentialité et sécurité|Datenschutz und Sicherheit|Конфиденциальность и безопасность|Quyền riêng tư và bảo mật|Privasi & keamanan
Notifications & Sounds|通知與聲音|通知とサウンド|알림 및 소리|การแจ้งเตือนและเสียง|Notificaciones y sonidos|Notificações e sons|الإشعارات والأصوات|Notifications et sons|Benachrichtigungen und Töne|Уведомления и звуки|Thông báo và âm thanh|Notifikasi & suara
Appearance & Text Size|外觀與文字大小|外観と文字サイズ|화면 및 글자 크기|ลักษณะที่ปรากฏและขนาดตัวอักษร|Apariencia y tamaño del texto|Aparência e tamanho do texto|المظهر وحجم النص|Apparence et taille du texte|Darstellung und Textgröße|Оформление и размер текста|Giao diện và cỡ chữ|Tampilan & ukuran teks
Dark|深色|ダーク|어둡게|มืด|Oscuro|Escuro|داكن|Sombre|Dunkel|Тёмная|Tối|Gelap
Light|淺色|ライト|밝게|สว่าง|Claro|Claro|فاتح|Clair|Hell|Светлая|Sáng|Terang
Profile|個人資料|プロフィール|프로필|โปรไฟล์|Perfil|Perfil|الملف الشخصي|Profil|Profil|Профиль|Hồ sơ|Profil
Edit profile|編輯個人資料|プロフィールを編集|프로필 편집|แก้ไขโปรไฟล์|Editar perfil|Editar perfil|تعديل الملف الشخصي|Modifier le profil|Profil bearbeiten|Изменить профиль|Chỉnh sửa hồ sơ|Edit profil
Display name|顯示名稱|表示名|표시 이름|ชื่อที่แสดง|Nombre visible|Nome de exibição|الاسم المعروض|Nom affiché|Anzeigename|Отображаемое имя|Tên hiển thị|Nama tampilan
Username|使用者名稱|ユーザー名|사용자 이름|ชื่อผู้ใช้|Nombre de usuario|Nome de usuário|اسم المستخدم|Nom d’utilisateur|Benutzername|Имя пользователя|Tên người dùng|Nama pengguna
Password|密碼|パスワード|비밀번호|รหัสผ่าน|Contraseña|Senha|كلمة المرور|Mot de passe|Passwort|Пароль|Mật khẩu|Kata sandi
Log out|登出|ログアウト|로그아웃|ออกจากระบบ|Cerrar sesión|Sair|تسجيل الخروج|Se déconnecter|Abmelden|Выйти|Đăng xuất|Keluar
Sign in|登入|ログイン|로그인|เข้าสู่ระบบ|Iniciar sesión|Entrar|تسجيل الدخول|Se connecter|Anmelden|Войти|Đăng nhập|Masuk
Create account|建立帳號|アカウントを作成|계정 만들기|สร้างบัญชี|Crear cuenta|Criar conta|إنشاء حساب|Créer un compte|Konto erstellen|Создать аккаунт|Tạo tài khoản|Buat akun
Server|伺服器|サーバー|서버|เซิร์ฟเวอร์|Servidor|Servidor|الخادم|Serveur|Server|Сервер|Máy chủ|Server
Server address|伺服器位址|サーバーのアドレス|서버 주소|ที่อยู่เซิร์ฟเวอร์|Dirección del servidor|Endereço do servidor|عنوان الخادم|Adresse du serveur|Serveradresse|Адрес сервера|Địa chỉ máy chủ|Alamat server
Continue|繼續|続ける|계속|ดำเนินการต่อ|Continuar|Continuar|متابعة|Continuer|Weiter|Продолжить|Tiếp tục|Lanjutkan
Retry|重試|再試行|다시 시도|ลองอีกครั้ง|Reintentar|Tentar novamente|إعادة المحاولة|Réessayer|Erneut versuchen|Повторить|Thử lại|Coba lagi
Reload|重新載入|再読み込み|다시 불러오기|โหลดใหม่|Recargar|Recarregar|إعادة التحميل|Recharger|Neu laden|Загрузить заново|Tải lại|Muat ulang
My QR code|我的 QR 碼|マイ QR コード|내 QR 코드|คิวอาร์โค้ดของฉัน|Mi código QR|Meu código QR|رمز QR الخاص بي|Mon code QR|Mein QR-Code|Мой QR-код|Mã QR của tôi|Kode QR saya
Share QR code|分享 QR 碼|QR コードを共有|QR 코드 공유|แชร์คิวอาร์โค้ด|Compartir código QR|Compartilhar código QR|مشاركة رمز QR|Partager le code QR|QR-Code teilen|Поделиться QR-кодом|Chia sẻ mã QR|Bagikan kode QR
Scan QR code|掃描 QR 碼|QR コードをスキャン|QR 코드 스캔|สแกนคิวอาร์โค้ด|Escanear código QR|Escanear código QR|مسح رمز QR|Scanner un code QR|QR-Code scannen|Сканировать QR-код|Quét mã QR|Pindai kode QR
Group info|群組資訊|グループ情報|그룹 정보|ข้อมูลกลุ่ม|Información del grupo|Dados do grupo|معلومات المجموعة|Infos du groupe|Gruppeninfo|Информация о группе|Thông tin nhóm|Info grup
Members|成員|メンバー|멤버|สมาชิก|Miembros|Membros|الأعضاء|Membres|Mitglieder|Участники|Thành viên|Anggota
Owner|群主|オーナー|소유자|เจ้าของกลุ่ม|Propietario|Proprietário|المالك|Propriétaire|Inhaber|Владелец|Chủ nhóm|Pemilik
Admins|管理員|管理者|관리자|ผู้ดูแล|Administradores|Administradores|المشرفون|Administrateurs|Admins|Администраторы|Quản trị viên|Admin
Admin|管理員|管理者|관리자|ผู้ดูแล|Administrador|Administrador|مشرف|Administrateur|Admin|Администратор|Quản trị viên|Admin
Member|成員|メンバー|멤버|สมาชิก|Miembro|Membro|عضو|Membre|Mitglied|Участник|Thành viên|Anggota
Announcement|公告|お知らせ|공지|ประกาศ|Anuncio|Aviso|الإعلان|Annonce|Ankündigung|Объявление|Thông báo nhóm|Pengumuman
Pin message|釘選訊息|メッセージをピン留め|메시지 고정|ปักหมุดข้อความ|Fijar mensaje|Fixar mensagem|تثبيت الرسالة|Épingler le message|Nachricht anheften|Закрепить сообщение|Ghim tin nhắn|Sematkan pesan
Unpin|取消釘選|ピン解除|고정 해제|เลิกปักหมุด|Desfijar|Desafixar|إلغاء التثبيت|Désépingler|Lösen|Открепить|Bỏ ghim|Lepas pin
Only me|僅限自己|自分のみ|나만|เฉพาะฉัน|Solo yo|Somente eu|أنا فقط|Moi uniquement|Nur ich|Только я|Chỉ mình tôi|Hanya saya
Both participants|雙方可見|双方に表示|양쪽 모두|ทั้งสองฝ่าย|Ambos participantes|Ambos os participantes|كلا الطرفين|Les deux participants|Beide Beteiligten|Оба собеседника|Cả hai bên|Kedua pihak
Join group|加入群組|グループに参加|그룹 가입|เข้าร่วมกลุ่ม|Unirse al grupo|Entrar no grupo|الانضمام إلى المجموعة|Rejoindre un groupe|Gruppe beitreten|Вступить в группу|Tham gia nhóm|Gabung grup
Prevent adding friends from this group|禁止從此群組加好友|このグループからの友だち追加を禁止|이 그룹에서 친구 추가 금지|ห้ามเพิ่มเพื่อนจากกลุ่มนี้|Impedir añadir amigos desde este grupo|Impedir adicionar amigos por este grupo|منع إضافة الأصدقاء من هذه المجموعة|Empêcher l’ajout d’amis depuis ce groupe|Hinzufügen von Freunden über diese Gruppe verhindern|Запретить добавлять в друзья из этой группы|Không cho kết bạn từ nhóm này|Cegah menambah teman dari grup ini
Hide member list|隱藏成員名單|メンバー一覧を非表示|멤버 목록 숨기기|ซ่อนรายชื่อสมาชิก|Ocultar lista de miembros|Ocultar lista de membros|إخفاء قائمة الأعضاء|Masquer la liste des membres|Mitgliederliste ausblenden|Скрыть список участников|Ẩn danh sách thành viên|Sembunyikan daftar anggota
Search loaded owners and admins by nickname.|依暱稱搜尋已載入的群主和管理員。|読み込み済みのオーナーと管理者をニックネームで検索します。|불러온 소유자와 관리자를 닉네임으로 검색합니다.|ค้นหาเจ้าของกลุ่มและผู้ดูแลที่โหลดแล้วด้วยชื่อเล่น|Busca por apodo entre los propietarios y administradores cargados.|Busque pelo apelido entre os proprietários e administradores carregados.|ابحث بالاسم المستعار بين المالكين والمشرفين الذين تم تحميلهم.|Recherchez par surnom parmi les propriétaires et administrateurs chargés.|Sucht unter den geladenen Inhabern und Admins nach Spitznamen.|Поиск по нику среди загруженных владельцев и администраторов.|Tìm theo biệt danh trong số chủ nhóm và quản trị viên đã tải.|Cari pemilik dan admin yang sudah dimuat menurut nama panggilan.
Public groups|公開群組|公開グループ|공개 그룹|กลุ่มสาธารณะ|Grupos públicos|Grupos públicos|المجموعات العامة|Groupes publics|Öffentliche Gruppen|Открытые группы|Nhóm công khai|Grup publik
Public group|公開群組|公開グループ|공개 그룹|กลุ่มสาธารณะ|Grupo público|Grupo público|مجموعة عامة|Groupe public|Öffentliche Gruppe|Открытая группа|Nhóm công khai|Grup publik
Join requests|入群申請|参加申請|가입 신청|คำขอเข้าร่วม|Solicitudes de ingreso|Solicitações de entrada|طلبات الانضمام|Demandes d’adhésion|Beitrittsanfragen|Заявки на вступление|Yêu cầu tham gia|Permintaan bergabung
Share group|分享群組|グループを共有|그룹 공유|แชร์กลุ่ม|Compartir grupo|Compartilhar grupo|مشاركة المجموعة|Partager le groupe|Gruppe teilen|Поделиться группой|Chia sẻ nhóm|Bagikan grup
Media|媒體|メディア|미디어|สื่อ|Multimedia|Mídia|الوسائط|Médias|Medien|Медиа|Ảnh/Video|Media
Files|檔案|ファイル|파일|ไฟล์|Archivos|Arquivos|الملفات|Fichiers|Dateien|Файлы|Tệp|File
Links|連結|リンク|링크|ลิงก์|Enlaces|Links|الروابط|Liens|Links|Ссылки|Liên kết|Tautan
Mute member|將成員禁言|メンバーの発言を制限|멤버 발언 제한|ห้ามสมาชิกส่งข้อความ|Silenciar al miembro|Silenciar membro|كتم العضو|Interdire au membre d’écrire|Schreibsperre|Запретить участнику писать|Cấm thành viên nhắn tin|Bisukan anggota
Group nickname|群組暱稱|グループ内のニックネーム|그룹 닉네임|ชื่อเล่นในกลุ่ม|Apodo en el grupo|Apelido no grupo|الاسم المستعار في المجموعة|Surnom dans le groupe|Spitzname in der Gruppe|Ник в группе|Biệt danh trong nhóm|Nama panggilan di grup
Accept|接受|承認|수락|ยอมรับ|Aceptar|Aceitar|قبول|Accepter|Annehmen|Принять|Chấp nhận|Terima
Reject|拒絕|拒否|거절|ปฏิเสธ|Rechazar|Recusar|رفض|Refuser|Ablehnen|Отклонить|Từ chối|Tolak
Blocked users|封鎖名單|ブロックリスト|차단 목록|ผู้ใช้ที่บล็อก|Usuarios bloqueados|Usuários bloqueados|المستخدمون المحظورون|Utilisateurs bloqués|Blockierte Benutzer|Заблокированные пользователи|Người dùng đã chặn|Pengguna yang diblokir
Devices|裝置|デバイス|기기|อุปกรณ์|Dispositivos|Dispositivos|الأجهزة|Appareils|Geräte|Устройства|Thiết bị|Perangkat
Saved|已儲存|保存しました|저장됨|บันทึกแล้ว|Guardado|Salvo|تم الحفظ|Enregistré|Gespeichert|Сохранено|Đã lưu|Tersimpan
Message|訊息|メッセージ|메시지|ข้อความ|Mensaje|Mensagem|رسالة|Message|Nachricht|Сообщение|Tin nhắn|Pesan
Photo|照片|写真|사진|รูปภาพ|Foto|Foto|صورة|Photo|Foto|Фото|Ảnh|Foto
Video|影片|動画|동영상|วิดีโอ|Video|Vídeo|فيديو|Vidéo|Video|Видео|Video|Video
Voice message|語音訊息|ボイスメッセージ|음성 메시지|ข้อความเสียง|Mensaje de voz|Mensagem de voz|رسالة صوتية|Message vocal|Sprachnachricht|Голосовое сообщение|Tin nhắn thoại|Pesan suara
File|檔案|ファイル|파일|ไฟล์|Archivo|Arquivo|ملف|Fichier|Datei|Файл|Tệp|File
Reply|回覆|返信|답장|ตอบกลับ|Responder|Responder|رد|Répondre|Antworten|Ответить|Trả lời|Balas
Copy|複製|コピー|복사|คัดลอก|Copiar|Copiar|نسخ|Copier|Kopieren|Копировать|Sao chép|Salin
Forward|轉寄|転送|전달|ส่งต่อ|Reenviar|Encaminhar|إعادة توجيه|Transférer|Weiterleiten|Переслать|Chuyển tiếp|Teruskan
Mute|靜音|ミュート|알림 끄기|ปิดเสียง|Silenciar|Silenciar|كتم الصوت|Sourdine|Stumm|Без звука|Tắt tiếng|Senyapkan
Pin|釘選|ピン留め|고정|ปักหมุด|Fijar|Fixar|تثبيت|Épingler|Anheften|Закрепить|Ghim|Sematkan
Pinned|已釘選|ピン留め中|고정됨|ปักหมุดแล้ว|Fijado|Fixada|مثبّتة|Épinglé|Angeheftet|Закреплено|Đã ghim|Tersemat
Sent|已傳送|送信済み|보냄|ส่งแล้ว|Enviado|Enviado|تم الإرسال|Envoyé|Gesendet|Отправлено|Đã gửi|Terkirim
Play|播放|再生|재생|เล่น|Reproducir|Reproduzir|تشغيل|Lire|Abspielen|Воспроизвести|Phát|Putar
Pause|暫停|一時停止|일시정지|หยุดชั่วคราว|Pausar|Pausar|إيقاف مؤقت|Pause|Pause|Пауза|Tạm dừng|Jeda
You have a new message|你有一則新訊息|新着メッセージがあります|새 메시지가 있습니다|คุณมีข้อความใหม่|Tienes un mensaje nuevo|Você tem uma nova mensagem|لديك رسالة جديدة|Vous avez un nouveau message|Du hast eine neue Nachricht|У вас новое сообщение|Bạn có tin nhắn mới|Anda mendapat pesan baru
`;
