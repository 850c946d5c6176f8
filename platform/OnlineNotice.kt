package chat.pelio.platform

import android.app.Notification
import android.app.PendingIntent
import android.content.Context
import android.content.Intent
import android.content.pm.PackageManager
import androidx.core.app.NotificationChannelCompat
import androidx.core.app.NotificationCompat
import androidx.core.app.NotificationManagerCompat

/** What the app's icon opens. Some makers' phones throw where others say that there is none. */
internal fun launchIntent(context: Context): Intent? =
  runCatching { context.packageManager.getLaunchIntentForPackage(context.packageName) }.getOrNull()

/** What the person sees as long as the app is kept running: a quiet line that opens it. */
internal class OnlineNotice(private val context: Context, private val title: String) {
  private val manager = NotificationManagerCompat.from(context)

  init {
    val channel = NotificationChannelCompat.Builder(CHANNEL, NotificationManagerCompat.IMPORTANCE_LOW)
      .setName(title)
      .setShowBadge(false)
      .build()
    manager.createNotificationChannel(channel)
  }

  /** Neither the app's notifications nor this category of them are turned off. */
  fun isAllowed(): Boolean {
    val importance = manager.getNotificationChannelCompat(CHANNEL)?.importance
    return manager.areNotificationsEnabled() && importance != NotificationManagerCompat.IMPORTANCE_NONE
  }

  fun with(body: String): Notification =
    NotificationCompat.Builder(context, CHANNEL)
      .setContentTitle(title)
      .setContentText(body)
      .setSmallIcon(icon())
      .setContentIntent(opening())
      .setOngoing(true)
      .setSilent(true)
      .setShowWhen(false)
      .setCategory(NotificationCompat.CATEGORY_SERVICE)
      .setForegroundServiceBehavior(NotificationCompat.FOREGROUND_SERVICE_IMMEDIATE)
      .build()

  private fun opening(): PendingIntent? =
    launchIntent(context)?.let {
      PendingIntent.getActivity(context, 0, it, PendingIntent.FLAG_IMMUTABLE)
    }

  /** The one of all the app's notifications. */
  private fun icon(): Int {
    val app = context.packageManager
      .getApplicationInfo(context.packageName, PackageManager.GET_META_DATA)
    return app.metaData?.getInt("expo.modules.notifications.default_notification_icon")
      ?.takeIf { it != 0 } ?: app.icon
  }

  companion object {
    const val ID = 1
    private const val CHANNEL = "background-online"
  }
}
