/**
 * Supplies recovery and settings texts first, then emoji names in thirteen languages. Early rows
 * hold English alone; from "Insert {value0}" on, "|" separates English, Traditional Chinese,
 * Japanese, Korean, Thai, Spanish, Portuguese, Arabic, French, German, Russian, Vietnamese and
 * Indonesian. Position alone marks the language, so equal words are repeated: "Rose" fills the
 * English, French and German cells. Dropping one shifts the later cells, and a "|" inside a text
 * would split it. Placeholders move with grammar, as in "{value0} einfügen". Codes in parentheses
 * don't identify one message: MOBILE-PUSH-02 ends three different sentences here.
 */
export const recoveryHelpTranslations = `
Operation records retained for this account on this server during this sign-in. Open group info to check the original request.
Original mention targets are kept without a new notification. Send a new message to change targets.
Password changed. Other account sessions were terminated. Previously issued messaging credentials remain valid until expiry.
People on this server can join with the full group ID, without approval.
Personal mute and group-wide restrictions apply independently.
Point the camera at a contact or group QR code. Adding or joining still requires confirmation.
Profile update is pending. Continue using the original values.
Read the current membership and open a new confirmation
Recent server changes were not saved. The old list may return after restart. Retry saving.
Recent servers could not be read, so their previous identities cannot be checked. You can still enter an address and check it again.
Reconnect to update the status or submit changes. Unsent text is retained.
Reconnection requested. Connection status will continue to update.
Registration or removal of an old binding is unconfirmed. Check again.
Regular members will be unable to send group messages. Personal mute restrictions still apply.
Reject “{value0}” from “{value1}”? This decision applies only to this request.
The current group state or your role does not allow changing the join rule.
The current group state or your role no longer allows reviews.
The current receipt belongs to another operation and does not confirm this draft. Review the current request or group info before choosing to edit again.
The current state could not be checked again. The previous request is retained.
The current state does not confirm the original operation. Review it before continuing.
The current state does not confirm the original transfer. Check the original request first. A new transfer requires a fresh selection and confirmation.
The current state does not confirm the previous result. Continuing will read it afresh and ask for a new confirmation.
The folder version changed. Return to the editor and review it before continuing.
The group identity has changed. Reload it and confirm again.
The group or this page changed. Check it again before confirming.
The group or your membership changed. Read its current details and confirm again.
The join rule changed elsewhere. Choose whether to keep your selection or use the current rule.
The join rule is unverified. Submission is unavailable.
The join rule or your permission changed. Review it first.
The last result is unconfirmed. Reload your profile before continuing.
The local clock returned an invalid reading; no duration was retained.
The member status has changed. Review it before continuing.
The original friend name is unverified. Please retry later.
The original update is not confirmed yet. You can check again. Editing requires permission.
The ownership transfer is still processing. Returning here will retain it. Only checks of the original request are available until it settles.
The ownership transfer result is unknown. Its original request is retained; check it before continuing.
The previous folder or name update is unconfirmed. Its original request is retained; check it before making another change.
The previous result is unconfirmed. Check its original request before continuing.
The previous result is unknown. Its original request is retained; check it before continuing.
The previous result was checked. Group details may have changed; check the current state again.
The relationship update is not confirmed. Reload and check again.
The request is still processing. Returning here will retain it. Only result checks are available until it settles.
The request or your permissions changed. This review cannot apply to a replacement request. Return to the list.
The request was replaced or is no longer visible. This page retains the original request. Return to the list to select the current one.
The result applies to this request. Current membership is checked separately.
The result is unknown. Checking reads the original operation without uploading or submitting again.
The session did not fully close. Retry signing out; if it still fails, fully close and reopen the app before switching servers.
The successor was confirmed as owner under the original membership. Your available actions follow your actual role in the latest group info.
The text is too long or contains an incomplete character. Edit it before submitting.
The update is unconfirmed. Reload the current settings first.
There is no non-empty confirmed old-message boundary to time.
This account is blocked. Unblock it from Blocked Users before adding it.
This address now identifies a different server. Check with its operator before continuing. Your previous account may not apply.
This changes future admission rules and does not automatically handle existing requests.
This device will stop receiving message alerts for this account.
This environment does not provide a reliable monotonic clock.
This folder no longer exists. Keeping and saving your draft will create it.
This group has changed. Continuing will read the current group and ask for a new confirmation.
This invitation belongs to another server. Switch servers first.
This is a legacy request. Submit a new request for review.
This is not a valid Pelio Chat contact or group QR code.
This legacy request cannot be safely identified and is read-only. A new request is needed for review.
This legacy request has an incomplete message and is read-only. Ask the applicant to submit a new request.
This measures the interval from an interruption observed on this device after this sign-in was ready until connection and sync are ready again. Repeated interruptions keep the original start. Only the latest result is kept in memory, without saving or uploading. It does not mean message history is complete or messages are delivered.
This member has rejoined. Actions for the previous membership cannot apply to the new membership. Review the info above.
This member has rejoined. Review the current membership first.
This member will no longer be able to send messages in this group.
This message changed on another device. Use the latest version or keep your draft before submitting again.
This message is no longer available. Check the chat again.
This message is no longer editable or has not loaded. Return to the chat to check.
This QR code belongs to another server. Switch servers first.
This QR code is out of date. Ask the person to share it again.
This request changed, was handled, or your permission expired. Review it again.
This request is unconfirmed. Check its original result before continuing.
This resumed partway through history; the stage start was not observed.
This server has its own accounts, contacts, groups and messages. Log out before switching servers.
This server has not enabled secure group admission. Changes are unavailable.
This server requires a newer app. Update Pelio Chat and try again.
This times only the current chat’s local history-bridging stage, including waits to continue and retries. It does not measure all conversations, complete client sync, or message delivery. It stays in local memory and is not saved or uploaded.
Timing is shown only for the current connection and is not uploaded or saved. The initial client sync stage does not mean all messages have been loaded or delivered.
Transfer ownership of “{value0}” to this member? You will lose owner permissions. Your available actions will follow your actual role. You cannot reverse this on your own.
Try another nickname or clear the search to view all members.
Unable to check the current group. Nothing was submitted; check again.
Unable to check the current state. The original request is retained; check again later.
Unsent drafts on this device will be cleared. You will need to sign in again. Sent messages remain.
Update this sent text. Your chat composer draft is preserved.
Use 1–128 characters for the name and up to 16384 for the announcement.
Use up to 128 characters. %, _ and control characters are not supported.
Connection failed
You cannot send messages in this group right now. Check Group Info.
Your account, contacts and messages belong to this server. Log out to switch servers.
Color Theme
Chat Wallpaper
Wallpapers switch automatically with Light and Dark themes.
Sunset Orange
Ocean Blue
Velmar Mint
Aurora Violet
Coral Sakura
Graphite Mono
Minimal
Velmar Paradise
Cosmos Odyssey
Forest Mist
Cat Café
Ocean Voyage
Starlight Magic
Private receipt copied. Save it securely.
Could not copy the private receipt. Try again.
Copy private receipt
Restoring sign-in…
You can submit after the connection recovers. Your edited text is kept.
Your draft was kept. Review it before submitting again.
Voice playback failed. Tap to retry.
Loading voice message
New group join request
Pelio Chat background online
Pelio Chat is receiving messages in the background
Connection interrupted; waiting to receive messages
Background status could not be confirmed. Check Notifications & Sounds. (MOBILE-BG-03)
Your current membership or the group status does not allow viewing members.
You will no longer be able to send messages in “{value0}”.
Your membership has changed. The original request cannot be used for this membership; continuing requires a new confirmation.
Your current role or the group status does not allow management. Your draft is kept.
Some group settings could not be saved. Check the switches and try again.
Could not confirm whether the group setting was saved.
You will lose owner permissions. Your later role follows the actual result.
Your request is awaiting approval. There is no need to submit it again.
Requests may have changed.
You must currently be the owner or an administrator. Viewing a group profile does not grant access to requests.
Password changed, but the saved password could not be updated.
Your password may have changed. Sign out and try the new password; if it fails, try the previous password.
About & Open Source Licenses
Unified 3D emoji artwork across clients (excluding non-open-sourced country flags and Clippy).
Pick a color theme and chat wallpaper you like.
When disabled, others cannot find you by username. Existing chats and friendships remain.
This content does not meet this server’s publication rules. Edit it before submitting again.
The server cannot check content right now. Try again later.
The content structure is too complex. Simplify it before submitting again.
Your account is being prepared. Sign in shortly with the same username and password.
Read and accept the server’s latest terms under “Terms and privacy” first.
This record has changed. Refresh and try again.
This record was not found. Check the private receipt, or whether the original content is still available.
Associated data has not been cleared completely. The deletion cannot be confirmed as finished.
The notification device registration has changed. Check it and try again.
This operation was used for a different notification device change.
The notification device limit has been reached.
The notification device does not match the platform of this sign-in.
Notification device registration is temporarily unavailable. Please try again shortly.
Install a version that includes background online. (MOBILE-BG-05)
Wait for the connection to recover, then turn on background online in the app. (MOBILE-BG-06)
Background online could not be turned on. Check the system notification permission and the background online category, then try again. (MOBILE-BG-07)
Agree to notification forwarding for the current account first.
The account of the saved sign-in has changed.
Appearance preferences could not be read on this device. The defaults are in use. You can save them again in Settings.
Existing accounts can still sign in.
Removal of the old notification forwarding is unconfirmed. It will end when it expires. (MOBILE-RELAY-02)
Clearing the expired sign-in from this device is unconfirmed. Retry signing out. (MOBILE-RELAY-05)
Your session expired. Sign in again to continue to the notification you opened.
Removal of the old notification device is unconfirmed. Its binding ends when the session is revoked or expires. (MOBILE-PUSH-02)
Registration of the notification device is unconfirmed. Open the app again later to check. (MOBILE-PUSH-01)
Signed out on this device. Removal of the notification device and server session revocation are unconfirmed. The old binding will expire. (MOBILE-PUSH-02)
The server confirmed the sign-out. Removal of the notification device is unconfirmed. (MOBILE-PUSH-02)
Signed out on this device. Removal of the old notification forwarding is unconfirmed. It will end when it expires. (MOBILE-RELAY-02)
The chat of this notification is currently unavailable. Check the chat list.
Local notifications could not be cleared completely. Check your system notifications. (MOBILE-NOT-02)
The notification you tapped could not be read. Check Friend Requests in Contacts.
Clearing the notification listener is unconfirmed. Reopen the app to check. (MOBILE-RELAY-03)
The notification you tapped could not be read. Open its chat again. (MOBILE-PUSH-03)
Notification setup is unconfirmed. The existing binding is kept. Check again later. (MOBILE-RELAY-06)
This notification belongs to another account or server. Open it in the original account.
This notification is no longer valid or its chat is unavailable. Check the chat list. (MOBILE-PUSH-04)
Insert {value0}|插入 {value0}|{value0}を挿入|{value0} 삽입|แทรก {value0}|Insertar {value0}|Inserir {value0}|إدراج {value0}|Insérer {value0}|{value0} einfügen|Вставить: {value0}|Chèn {value0}|Sisipkan {value0}
Popular|常用|よく使う絵文字|자주 쓰는 이모지|ยอดนิยม|Populares|Populares|الأكثر استخدامًا|Populaires|Beliebt|Популярные|Phổ biến|Populer
Smileys|笑臉|スマイリー|스마일리|หน้ายิ้ม|Caritas|Carinhas|وجوه|Émoticônes|Smileys|Смайлики|Mặt cười|Wajah
Gestures|手勢|ジェスチャー|제스처|ท่าทาง|Gestos|Gestos|إيماءات|Gestes|Gesten|Жесты|Cử chỉ|Gestur
Nature|自然|自然|자연|ธรรมชาติ|Naturaleza|Natureza|الطبيعة|Nature|Natur|Природа|Thiên nhiên|Alam
Everyday|生活|日常|일상|ชีวิตประจำวัน|Vida diaria|Dia a dia|الحياة اليومية|Quotidien|Alltag|Повседневное|Hằng ngày|Sehari-hari
Symbols|符號|記号|기호|สัญลักษณ์|Símbolos|Símbolos|رموز|Symboles|Symbole|Символы|Biểu tượng|Simbol
Smile|微笑|笑顔|웃는 얼굴|ยิ้ม|Sonrisa|Sorriso|ابتسامة|Sourire|Lächeln|Улыбка|Nụ cười|Senyum
Tears of joy|笑到流淚|うれし泣き|기쁨의 눈물|หัวเราะน้ำตาไหล|Lágrimas de alegría|Lágrimas de alegria|دموع الفرح|Larmes de joie|Freudentränen|Слёзы радости|Cười ra nước mắt|Air mata bahagia
Smile with hearts|充滿愛意的笑臉|ハートの笑顔|하트가 있는 웃는 얼굴|ยิ้มพร้อมหัวใจ|Sonrisa con corazones|Sorriso com corações|ابتسامة مع قلوب|Sourire avec cœurs|Lächeln mit Herzen|Улыбка с сердечками|Cười với trái tim|Senyum dengan hati
Happy face|開心|うれしい顔|행복한 얼굴|หน้ามีความสุข|Cara feliz|Rosto feliz|وجه سعيد|Visage heureux|Glückliches Gesicht|Счастливое лицо|Mặt vui vẻ|Wajah gembira
Heart eyes|愛心眼|目がハート|하트 눈|ตาเป็นรูปหัวใจ|Ojos de corazón|Olhos de coração|عيون قلوب|Yeux en cœur|Herzaugen|Влюблённые глаза|Mắt trái tim|Mata hati
Thinking face|思考|考える顔|생각하는 얼굴|หน้ากำลังคิด|Cara pensativa|Rosto pensativo|وجه يفكر|Visage pensif|Nachdenkliches Gesicht|Задумчивое лицо|Mặt suy nghĩ|Wajah berpikir
Thumbs up|讚|いいね|엄지척|ยกนิ้วโป้ง|Pulgar hacia arriba|Polegar para cima|إبهام لأعلى|Pouce levé|Daumen hoch|Палец вверх|Giơ ngón cái|Jempol ke atas
Folded hands|感謝|合わせた手|모은 손|พนมมือ|Manos juntas|Mãos unidas|يدان مضمومتان|Mains jointes|Gefaltete Hände|Сложенные руки|Chắp tay|Tangan terkatup
Heart|愛心|ハート|하트|หัวใจ|Corazón|Coração|قلب|Cœur|Herz|Сердце|Trái tim|Hati
Party popper|慶祝|クラッカー|폭죽|พลุกระดาษ|Cañón de confeti|Lança-confetes|مفرقعات الاحتفال|Cotillon|Konfettibombe|Хлопушка|Pháo giấy|Konfeti pesta
Fire|火焰|炎|불|ไฟ|Fuego|Fogo|نار|Feu|Feuer|Огонь|Lửa|Api
Sparkles|閃光|きらきら|반짝임|ประกาย|Destellos|Brilhos|بريق|Étincelles|Funkeln|Блёстки|Lấp lánh|Kilauan
Waving hand|揮手|手を振る|흔드는 손|โบกมือ|Mano saludando|Mão acenando|يد تلوّح|Main qui salue|Winkende Hand|Машущая рука|Vẫy tay|Tangan melambai
Flexed biceps|加油|力こぶ|알통|เบ่งกล้าม|Bíceps flexionado|Bíceps flexionado|عضلة مشدودة|Biceps contracté|Angespannter Bizeps|Бицепс|Gồng bắp tay|Bisep tegang
Handshake|握手|握手|악수|จับมือ|Apretón de manos|Aperto de mãos|مصافحة|Poignée de main|Händedruck|Рукопожатие|Bắt tay|Jabat tangan
Loud crying|大哭|大泣き|펑펑 우는 얼굴|ร้องไห้โฮ|Llanto fuerte|Chorando muito|بكاء شديد|Sanglots|Lautes Weinen|Громкий плач|Khóc to|Menangis keras
Grin with sweat|尷尬笑|冷や汗の笑顔|식은땀 흘리는 웃음|ยิ้มเหงื่อตก|Sonrisa con sudor|Sorriso com suor|ابتسامة مع عرق|Sourire gêné|Grinsen mit Schweißtropfen|Улыбка с каплей пота|Cười toát mồ hôi|Senyum berkeringat
Hug|擁抱|ハグ|포옹|กอด|Abrazo|Abraço|عناق|Câlin|Umarmung|Объятие|Ôm|Pelukan
Sunglasses face|戴太陽眼鏡的臉|サングラスの顔|선글라스 낀 얼굴|หน้าใส่แว่นกันแดด|Cara con gafas de sol|Rosto com óculos de sol|وجه بنظارة شمسية|Visage avec lunettes de soleil|Gesicht mit Sonnenbrille|Лицо в тёмных очках|Mặt đeo kính râm|Wajah berkacamata hitam
Rose|玫瑰|バラ|장미|กุหลาบ|Rosa|Rosa|وردة|Rose|Rose|Роза|Hoa hồng|Mawar
Coffee|咖啡|コーヒー|커피|กาแฟ|Café|Café|قهوة|Café|Kaffee|Кофе|Cà phê|Kopi
Cake|蛋糕|ケーキ|케이크|เค้ก|Pastel|Bolo|كعكة|Gâteau|Kuchen|Торт|Bánh kem|Kue
Check mark|打勾|チェックマーク|체크 표시|เครื่องหมายถูก|Marca de verificación|Marca de seleção|علامة صح|Coche|Häkchen|Галочка|Dấu tích|Tanda centang
Beaming face|露齒笑|にっこり笑う顔|활짝 웃는 얼굴|หน้ายิ้มกว้าง|Cara radiante|Rosto radiante|وجه مبتهج|Visage rayonnant|Strahlendes Gesicht|Сияющее лицо|Mặt rạng rỡ|Wajah berseri
Laughing face|大笑|大笑いする顔|크게 웃는 얼굴|หน้าหัวเราะ|Cara riendo|Rosto rindo|وجه ضاحك|Visage qui rit|Lachendes Gesicht|Смеющееся лицо|Mặt cười lớn|Wajah tertawa
Rolling on the floor laughing|笑到打滾|笑い転げる|바닥을 구르며 웃기|หัวเราะกลิ้ง|Riendo a carcajadas|Rolando de rir|يتدحرج من الضحك|Mort de rire|Sich vor Lachen kugeln|Катается по полу от смеха|Cười lăn lộn|Tertawa terpingkal-pingkal
Slight smile|淺笑|ほほえみ|살짝 웃는 얼굴|ยิ้มเล็กน้อย|Sonrisa leve|Sorriso leve|ابتسامة خفيفة|Léger sourire|Leichtes Lächeln|Лёгкая улыбка|Cười mỉm|Senyum tipis
Wink|眨眼|ウインク|윙크|ขยิบตา|Guiño|Piscadela|غمزة|Clin d’œil|Zwinkern|Подмигивание|Nháy mắt|Kedipan
Yummy face|美味|おいしい顔|맛있는 얼굴|หน้าอร่อย|Cara de delicia|Rosto saboreando|وجه يستلذ الطعام|Visage gourmand|Genießendes Gesicht|Вкусно|Mặt ngon miệng|Wajah menikmati makanan
Tongue out|吐舌頭|舌を出す|메롱|แลบลิ้น|Lengua afuera|Língua para fora|لسان خارج|Langue tirée|Zunge raus|Высунутый язык|Lè lưỡi|Menjulurkan lidah
Star eyes|星星眼|目が星|별 눈|ตาเป็นประกายดาว|Ojos de estrella|Olhos de estrela|عيون نجوم|Yeux étoilés|Sternaugen|Глаза-звёзды|Mắt ngôi sao|Mata bintang
Partying face|派對|パーティーの顔|파티하는 얼굴|หน้าปาร์ตี้|Cara de fiesta|Rosto festivo|وجه محتفل|Visage festif|Feierndes Gesicht|Праздничное лицо|Mặt tiệc tùng|Wajah berpesta
Relieved face|安心|ほっとした顔|안도하는 얼굴|หน้าโล่งใจ|Cara de alivio|Rosto aliviado|وجه مرتاح|Visage soulagé|Erleichtertes Gesicht|Облегчение|Mặt nhẹ nhõm|Wajah lega
Smirk|得意|にやり|능글맞은 웃음|ยิ้มมุมปาก|Sonrisa pícara|Sorriso malicioso|ابتسامة ماكرة|Sourire en coin|Verschmitztes Lächeln|Ухмылка|Cười đắc ý|Senyum menyeringai
Sleeping face|睡覺|眠っている顔|자는 얼굴|หน้าหลับ|Cara durmiendo|Rosto dormindo|وجه نائم|Visage endormi|Schlafendes Gesicht|Спящее лицо|Mặt đang ngủ|Wajah tidur
Pensive face|失落|悲しげな顔|시무룩한 얼굴|หน้าเศร้าสร้อย|Cara desanimada|Rosto abatido|وجه حزين متأمل|Visage songeur|Betrübtes Gesicht|Грустное лицо|Mặt trầm tư|Wajah murung
Pleading face|懇求|お願いする顔|애원하는 얼굴|หน้าอ้อนวอน|Cara suplicante|Rosto suplicante|وجه متوسل|Visage suppliant|Flehendes Gesicht|Умоляющее лицо|Mặt van xin|Wajah memohon
Crying face|流淚|泣き顔|우는 얼굴|หน้าร้องไห้|Cara llorando|Rosto chorando|وجه باك|Visage qui pleure|Weinendes Gesicht|Плачущее лицо|Mặt khóc|Wajah menangis
Huffing face|不服氣|鼻息の荒い顔|콧김 뿜는 얼굴|หน้าฮึดฮัด|Cara resoplando|Rosto bufando|وجه ينفخ غضبًا|Visage qui souffle|Schnaubendes Gesicht|Фыркающее лицо|Mặt hậm hực|Wajah mendengus
Angry face|生氣|怒った顔|화난 얼굴|หน้าโกรธ|Cara enfadada|Rosto zangado|وجه غاضب|Visage en colère|Wütendes Gesicht|Злое лицо|Mặt giận dữ|Wajah marah
Screaming face|驚恐|叫ぶ顔|비명 지르는 얼굴|หน้ากรีดร้อง|Cara gritando|Rosto gritando|وجه يصرخ|Visage qui hurle|Schreiendes Gesicht|Кричащее лицо|Mặt la hét|Wajah menjerit
Exploding head|震驚|爆発する頭|폭발하는 머리|หัวระเบิด|Cabeza explotando|Cabeça explodindo|رأس ينفجر|Tête qui explose|Explodierender Kopf|Взрыв мозга|Đầu nổ tung|Kepala meledak
Melting face|融化|溶ける顔|녹는 얼굴|หน้าละลาย|Cara derritiéndose|Rosto derretendo|وجه يذوب|Visage qui fond|Schmelzendes Gesicht|Тающее лицо|Mặt tan chảy|Wajah meleleh
Shushing face|安靜|静かにの顔|쉿 하는 얼굴|หน้าทำเสียงชู่ว์|Cara pidiendo silencio|Rosto pedindo silêncio|وجه يطلب الصمت|Visage qui fait chut|Psst-Gesicht|Тише|Mặt ra hiệu im lặng|Wajah menyuruh diam
Hand over mouth|摀嘴笑|口に手を当てる顔|입을 가린 얼굴|เอามือปิดปาก|Mano sobre la boca|Mão sobre a boca|يد على الفم|Main sur la bouche|Hand vor dem Mund|Рука у рта|Che miệng|Tangan menutup mulut
Upside-down face|倒過來的臉|逆さまの顔|거꾸로 된 얼굴|หน้ากลับหัว|Cara al revés|Rosto de cabeça para baixo|وجه مقلوب|Visage à l’envers|Umgedrehtes Gesicht|Перевёрнутое лицо|Mặt lộn ngược|Wajah terbalik
Nerd face|書呆子|オタク顔|공부벌레 얼굴|หน้าเด็กเนิร์ด|Cara de empollón|Rosto de nerd|وجه مهووس بالدراسة|Visage d’intello|Streber-Gesicht|Лицо ботаника|Mặt mọt sách|Wajah kutu buku
Back of hand|手背|手の甲|손등|หลังมือ|Dorso de la mano|Dorso da mão|ظهر اليد|Dos de la main|Handrücken|Тыльная сторона руки|Mu bàn tay|Punggung tangan
Raised hand|舉手|挙げた手|든 손|ยกมือ|Mano levantada|Mão levantada|يد مرفوعة|Main levée|Erhobene Hand|Поднятая рука|Giơ tay|Tangan terangkat
Victory hand|勝利|ピースサイン|승리의 브이|ชูสองนิ้ว|Mano con señal de victoria|Mão com sinal de vitória|إشارة النصر|V de la victoire|Victory-Zeichen|Знак победы|Ký hiệu chiến thắng|Tanda kemenangan
Crossed fingers|祝好運|指をクロス|행운을 비는 손|ไขว้นิ้ว|Dedos cruzados|Dedos cruzados|أصابع متقاطعة|Doigts croisés|Gekreuzte Finger|Скрещённые пальцы|Bắt chéo ngón tay|Jari menyilang
Love-you gesture|我愛你|愛してるのサイン|사랑해 손짓|ท่ามือบอกรัก|Gesto de te quiero|Gesto de eu te amo|إشارة أحبك|Signe je t’aime|Ich-liebe-dich-Geste|Жест «я тебя люблю»|Cử chỉ yêu thương|Gestur aku cinta kamu
Rock gesture|搖滾|ロックのサイン|록 손짓|ท่ามือร็อก|Gesto de rock|Gesto de rock|إشارة الروك|Signe du rock|Rocker-Geste|Жест «рок»|Cử chỉ rock|Gestur rock
Thumbs down|倒讚|よくないね|엄지 아래로|คว่ำนิ้วโป้ง|Pulgar hacia abajo|Polegar para baixo|إبهام لأسفل|Pouce baissé|Daumen runter|Палец вниз|Chúc ngón cái|Jempol ke bawah
Clapping hands|鼓掌|拍手|박수|ปรบมือ|Aplausos|Aplausos|تصفيق|Applaudissements|Klatschende Hände|Аплодисменты|Vỗ tay|Tepuk tangan
Raised hands|歡呼|バンザイ|만세|ชูสองมือ|Manos levantadas|Mãos levantadas|يدان مرفوعتان|Mains levées|Erhobene Hände|Поднятые руки|Giơ hai tay|Kedua tangan terangkat
Open hands|張開雙手|開いた両手|펼친 손|แบมือ|Manos abiertas|Mãos abertas|يدان مفتوحتان|Mains ouvertes|Offene Hände|Открытые ладони|Xòe hai tay|Tangan terbuka
Palms up|捧手|上に向けた両手|위로 향한 두 손바닥|หงายฝ่ามือ|Palmas hacia arriba|Palmas para cima|كفان لأعلى|Paumes vers le haut|Handflächen nach oben|Ладони вверх|Ngửa lòng bàn tay|Telapak tangan ke atas
Eyes|眼睛|目|눈|ดวงตา|Ojos|Olhos|عينان|Yeux|Augen|Глаза|Đôi mắt|Mata
Heart hands|比愛心|ハートの手|손 하트|มือรูปหัวใจ|Manos en forma de corazón|Mãos em forma de coração|يدان على شكل قلب|Mains en cœur|Herz mit Händen|Руки сердечком|Tay hình trái tim|Tangan membentuk hati
Spread fingers|張開五指|開いた手のひら|펼친 손가락|กางนิ้ว|Dedos abiertos|Dedos abertos|أصابع متباعدة|Doigts écartés|Gespreizte Finger|Растопыренные пальцы|Xòe năm ngón|Jari terbuka
Pointing up|指向上方|上を指す|위를 가리키기|ชี้ขึ้น|Señalando arriba|Apontando para cima|إشارة لأعلى|Pointe vers le haut|Zeigt nach oben|Указывает вверх|Chỉ lên trên|Menunjuk ke atas
Pointing right|指向右方|右を指す|오른쪽을 가리키기|ชี้ไปทางขวา|Señalando a la derecha|Apontando para a direita|إشارة لليمين|Pointe vers la droite|Zeigt nach rechts|Указывает вправо|Chỉ sang phải|Menunjuk ke kanan
Pointing left|指向左方|左を指す|왼쪽을 가리키기|ชี้ไปทางซ้าย|Señalando a la izquierda|Apontando para a esquerda|إشارة لليسار|Pointe vers la gauche|Zeigt nach links|Указывает влево|Chỉ sang trái|Menunjuk ke kiri
Call me gesture|打給我|電話してのサイン|전화해 손짓|ท่ามือโทรหาฉัน|Gesto de llámame|Gesto de me liga|إشارة اتصل بي|Signe appelle-moi|Ruf-mich-an-Geste|Жест «позвони мне»|Cử chỉ gọi cho tôi|Gestur telepon aku
Dog|小狗|犬|강아지|สุนัข|Perro|Cachorro|كلب|Chien|Hund|Собака|Chó|Anjing
Cat|小貓|猫|고양이|แมว|Gato|Gato|قطة|Chat|Katze|Кошка|Mèo|Kucing
Panda|熊貓|パンダ|판다|แพนด้า|Panda|Panda|باندا|Panda|Panda|Панда|Gấu trúc|Panda
Rabbit|兔子|うさぎ|토끼|กระต่าย|Conejo|Coelho|أرنب|Lapin|Hase|Кролик|Thỏ|Kelinci
Fox|狐狸|きつね|여우|จิ้งจอก|Zorro|Raposa|ثعلب|Renard|Fuchs|Лиса|Cáo|Rubah
Frog|青蛙|カエル|개구리|กบ|Rana|Sapo|ضفدع|Grenouille|Frosch|Лягушка|Ếch|Katak
Hatching chick|小雞|ひよこ|알에서 나온 병아리|ลูกไก่ฟักไข่|Pollito saliendo del huevo|Pintinho saindo do ovo|كتكوت يفقس|Poussin qui éclot|Schlüpfendes Küken|Вылупившийся цыплёнок|Gà con mới nở|Anak ayam menetas
Butterfly|蝴蝶|チョウ|나비|ผีเสื้อ|Mariposa|Borboleta|فراشة|Papillon|Schmetterling|Бабочка|Bướm|Kupu-kupu
Sunflower|向日葵|ひまわり|해바라기|ทานตะวัน|Girasol|Girassol|عباد الشمس|Tournesol|Sonnenblume|Подсолнух|Hoa hướng dương|Bunga matahari
Cherry blossom|櫻花|桜|벚꽃|ดอกซากุระ|Flor de cerezo|Flor de cerejeira|زهر الكرز|Fleur de cerisier|Kirschblüte|Цветок сакуры|Hoa anh đào|Bunga sakura
Tulip|鬱金香|チューリップ|튤립|ทิวลิป|Tulipán|Tulipa|توليب|Tulipe|Tulpe|Тюльпан|Hoa tulip|Tulip
Seedling|幼苗|新芽|새싹|ต้นอ่อน|Brote|Muda|شتلة|Jeune pousse|Keimling|Росток|Cây non|Bibit
Tree|大樹|木|나무|ต้นไม้|Árbol|Árvore|شجرة|Arbre|Baum|Дерево|Cây|Pohon
Four-leaf clover|四葉草|四つ葉のクローバー|네잎클로버|โคลเวอร์สี่แฉก|Trébol de cuatro hojas|Trevo de quatro folhas|برسيم رباعي الأوراق|Trèfle à quatre feuilles|Vierblättriges Kleeblatt|Четырёхлистный клевер|Cỏ bốn lá|Semanggi berdaun empat
Maple leaf|楓葉|もみじ|단풍잎|ใบเมเปิล|Hoja de arce|Folha de bordo|ورقة قيقب|Feuille d’érable|Ahornblatt|Кленовый лист|Lá phong|Daun maple
Sun|太陽|太陽|해|ดวงอาทิตย์|Sol|Sol|شمس|Soleil|Sonne|Солнце|Mặt trời|Matahari
Moon|月亮|月|달|ดวงจันทร์|Luna|Lua|قمر|Lune|Mond|Луна|Mặt trăng|Bulan
Star|星星|星|별|ดาว|Estrella|Estrela|نجمة|Étoile|Stern|Звезда|Ngôi sao|Bintang
Rainbow|彩虹|虹|무지개|สายรุ้ง|Arcoíris|Arco-íris|قوس قزح|Arc-en-ciel|Regenbogen|Радуга|Cầu vồng|Pelangi
Cloud|雲|雲|구름|เมฆ|Nube|Nuvem|سحابة|Nuage|Wolke|Облако|Đám mây|Awan
Rain|下雨|雨|비|ฝน|Lluvia|Chuva|مطر|Pluie|Regen|Дождь|Mưa|Hujan
Snowflake|雪花|雪の結晶|눈송이|เกล็ดหิมะ|Copo de nieve|Floco de neve|ندفة ثلج|Flocon de neige|Schneeflocke|Снежинка|Bông tuyết|Kepingan salju
Wave|海浪|波|파도|คลื่น|Ola|Onda|موجة|Vague|Welle|Волна|Sóng biển|Ombak
Tea|茶|お茶|차|ชา|Té|Chá|شاي|Thé|Tee|Чай|Trà|Teh
Bubble tea|珍珠奶茶|タピオカティー|버블티|ชานมไข่มุก|Té de burbujas|Chá de bolhas|شاي الفقاعات|Thé aux perles|Bubble Tea|Бабл-ти|Trà sữa trân châu|Teh boba
Cheers|乾杯|乾杯|건배|ชนแก้ว|Brindis|Brinde|نخب|Tchin|Prost|Чокающиеся кружки|Cạn ly|Bersulang
Apple|蘋果|りんご|사과|แอปเปิล|Manzana|Maçã|تفاحة|Pomme|Apfel|Яблоко|Táo|Apel
Watermelon|西瓜|すいか|수박|แตงโม|Sandía|Melancia|بطيخ|Pastèque|Wassermelone|Арбуз|Dưa hấu|Semangka
Strawberry|草莓|いちご|딸기|สตรอว์เบอร์รี|Fresa|Morango|فراولة|Fraise|Erdbeere|Клубника|Dâu tây|Stroberi
Tangerine|橘子|みかん|귤|ส้ม|Mandarina|Tangerina|يوسفي|Mandarine|Mandarine|Мандарин|Quýt|Jeruk keprok
Bread|麵包|パン|빵|ขนมปัง|Pan|Pão|خبز|Pain|Brot|Хлеб|Bánh mì|Roti
Slice of cake|一塊蛋糕|ショートケーキ|조각 케이크|เค้กชิ้น|Porción de pastel|Fatia de bolo|قطعة كعك|Part de gâteau|Stück Kuchen|Кусок торта|Miếng bánh|Sepotong kue
Cookie|餅乾|クッキー|쿠키|คุกกี้|Galleta|Biscoito|بسكويت|Biscuit|Keks|Печенье|Bánh quy|Kue kering
Pizza|披薩|ピザ|피자|พิซซ่า|Pizza|Pizza|بيتزا|Pizza|Pizza|Пицца|Pizza|Pizza
Noodles|麵條|麺|국수|ก๋วยเตี๋ยว|Fideos|Macarrão|نودلز|Nouilles|Nudeln|Лапша|Mì|Mi
Rice|米飯|ご飯|밥|ข้าว|Arroz|Arroz|أرز|Riz|Reis|Рис|Cơm|Nasi
Sushi|壽司|寿司|초밥|ซูชิ|Sushi|Sushi|سوشي|Sushi|Sushi|Суши|Sushi|Sushi
Dumpling|餃子|餃子|만두|เกี๊ยว|Empanadilla|Bolinho recheado|زلابية محشوة|Ravioli chinois|Teigtasche|Пельмень|Sủi cảo|Pangsit
Birthday cake|生日蛋糕|誕生日ケーキ|생일 케이크|เค้กวันเกิด|Pastel de cumpleaños|Bolo de aniversário|كعكة عيد ميلاد|Gâteau d’anniversaire|Geburtstagstorte|Праздничный торт|Bánh sinh nhật|Kue ulang tahun
Gift|禮物|プレゼント|선물|ของขวัญ|Regalo|Presente|هدية|Cadeau|Geschenk|Подарок|Quà tặng|Hadiah
Balloon|氣球|風船|풍선|ลูกโป่ง|Globo|Balão|بالون|Ballon|Luftballon|Воздушный шар|Bóng bay|Balon
House|房子|家|집|บ้าน|Casa|Casa|منزل|Maison|Haus|Дом|Ngôi nhà|Rumah
Car|汽車|車|자동차|รถยนต์|Coche|Carro|سيارة|Voiture|Auto|Автомобиль|Ô tô|Mobil
Airplane|飛機|飛行機|비행기|เครื่องบิน|Avión|Avião|طائرة|Avion|Flugzeug|Самолёт|Máy bay|Pesawat
Books|書籍|本|책|หนังสือ|Libros|Livros|كتب|Livres|Bücher|Книги|Sách|Buku
Red heart|紅心|赤いハート|빨간 하트|หัวใจสีแดง|Corazón rojo|Coração vermelho|قلب أحمر|Cœur rouge|Rotes Herz|Красное сердце|Trái tim đỏ|Hati merah
Orange heart|橙心|オレンジのハート|주황색 하트|หัวใจสีส้ม|Corazón naranja|Coração laranja|قلب برتقالي|Cœur orange|Oranges Herz|Оранжевое сердце|Trái tim cam|Hati oranye
Yellow heart|黃心|黄色いハート|노란 하트|หัวใจสีเหลือง|Corazón amarillo|Coração amarelo|قلب أصفر|Cœur jaune|Gelbes Herz|Жёлтое сердце|Trái tim vàng|Hati kuning
Green heart|綠心|緑のハート|초록색 하트|หัวใจสีเขียว|Corazón verde|Coração verde|قلب أخضر|Cœur vert|Grünes Herz|Зелёное сердце|Trái tim xanh lá|Hati hijau
Blue heart|藍心|青いハート|파란 하트|หัวใจสีน้ำเงิน|Corazón azul|Coração azul|قلب أزرق|Cœur bleu|Blaues Herz|Синее сердце|Trái tim xanh dương|Hati biru
Purple heart|紫心|紫のハート|보라색 하트|หัวใจสีม่วง|Corazón morado|Coração roxo|قلب بنفسجي|Cœur violet|Lila Herz|Фиолетовое сердце|Trái tim tím|Hati ungu
Black heart|黑心|黒いハート|검은 하트|หัวใจสีดำ|Corazón negro|Coração preto|قلب أسود|Cœur noir|Schwarzes Herz|Чёрное сердце|Trái tim đen|Hati hitam
White heart|白心|白いハート|흰색 하트|หัวใจสีขาว|Corazón blanco|Coração branco|قلب أبيض|Cœur blanc|Weißes Herz|Белое сердце|Trái tim trắng|Hati putih
Broken heart|心碎|割れたハート|부서진 하트|หัวใจแตกสลาย|Corazón roto|Coração partido|قلب مكسور|Cœur brisé|Gebrochenes Herz|Разбитое сердце|Trái tim tan vỡ|Patah hati
Two hearts|兩顆心|2つのハート|두 개의 하트|หัวใจสองดวง|Dos corazones|Dois corações|قلبان|Deux cœurs|Zwei Herzen|Два сердца|Hai trái tim|Dua hati
Hundred points|一百分|100点満点|백점|ร้อยคะแนน|Cien puntos|Cem pontos|مئة نقطة|Cent points|Hundert Punkte|Сто баллов|Một trăm điểm|Seratus poin
Speech bubble|對話框|吹き出し|말풍선|กล่องคำพูด|Bocadillo de diálogo|Balão de fala|فقاعة كلام|Bulle de dialogue|Sprechblase|Речевое облачко|Bong bóng thoại|Balon percakapan
Lightning|閃電|稲妻|번개|สายฟ้า|Rayo|Raio|برق|Éclair|Blitz|Молния|Tia chớp|Petir
Light bulb|燈泡|電球|전구|หลอดไฟ|Bombilla|Lâmpada|مصباح|Ampoule|Glühbirne|Лампочка|Bóng đèn|Bola lampu
Cross mark|叉號|バツ印|엑스 표시|เครื่องหมายกากบาท|Marca de cruz|Marca de xis|علامة خطأ|Croix|Kreuzzeichen|Крестик|Dấu chéo|Tanda silang
Question mark|問號|疑問符|물음표|เครื่องหมายคำถาม|Signo de interrogación|Ponto de interrogação|علامة استفهام|Point d’interrogation|Fragezeichen|Вопросительный знак|Dấu chấm hỏi|Tanda tanya
Exclamation mark|驚嘆號|感嘆符|느낌표|เครื่องหมายอัศเจรีย์|Signo de exclamación|Ponto de exclamação|علامة تعجب|Point d’exclamation|Ausrufezeichen|Восклицательный знак|Dấu chấm than|Tanda seru
Musical note|音符|音符|음표|โน้ตดนตรี|Nota musical|Nota musical|نغمة موسيقية|Note de musique|Musiknote|Нота|Nốt nhạc|Not musik
Trophy|獎盃|トロフィー|트로피|ถ้วยรางวัล|Trofeo|Troféu|كأس|Trophée|Pokal|Кубок|Cúp|Piala
Gold medal|金牌|金メダル|금메달|เหรียญทอง|Medalla de oro|Medalha de ouro|ميدالية ذهبية|Médaille d’or|Goldmedaille|Золотая медаль|Huy chương vàng|Medali emas
Rocket|火箭|ロケット|로켓|จรวด|Cohete|Foguete|صاروخ|Fusée|Rakete|Ракета|Tên lửa|Roket
`;
