package androidx.core.app

import android.app.Notification
import android.app.PendingIntent
import android.app.Service
import android.content.Context
import phone.Phone

class ServiceCompat {
  companion object {
    const val STOP_FOREGROUND_REMOVE = 1
    @JvmStatic
    fun startForeground(service: Service, id: Int, notification: Notification, type: Int) {
      check(!Phone.isRefusing) { "The app is in the background" }
      Phone.shown = notification.text
    }
    @JvmStatic
    fun stopForeground(service: Service, flags: Int) {
      Phone.shown = null
    }
  }
}

class NotificationChannelCompat(private val id: String) {
  val importance get() = if (id in Phone.hiddenChannels) 0 else 2

  class Builder(private val id: String, importance: Int) {
    fun setName(name: CharSequence?) = this
    fun setShowBadge(value: Boolean) = this
    fun build() = NotificationChannelCompat(id)
  }
}

class NotificationManagerCompat {
  fun areNotificationsEnabled() = Phone.areNotificationsEnabled
  fun createNotificationChannel(channel: NotificationChannelCompat) = Unit
  fun getNotificationChannelCompat(id: String): NotificationChannelCompat? = NotificationChannelCompat(id)
  fun notify(id: Int, notification: Notification) {
    Phone.shown = notification.text
  }

  companion object {
    const val IMPORTANCE_NONE = 0
    const val IMPORTANCE_LOW = 2
    @JvmStatic fun from(context: Context) = NotificationManagerCompat()
  }
}

class NotificationCompat {
  class Builder(context: Context, channel: String) {
    private var title: CharSequence? = null
    private var text: CharSequence? = null
    fun setContentTitle(value: CharSequence?) = apply { title = value }
    fun setContentText(value: CharSequence?) = apply { text = value }
    fun setSmallIcon(icon: Int) = this
    fun setContentIntent(intent: PendingIntent?) = this
    fun setOngoing(value: Boolean) = this
    fun setSilent(value: Boolean) = this
    fun setShowWhen(value: Boolean) = this
    fun setCategory(value: String?) = this
    fun setForegroundServiceBehavior(value: Int) = this
    fun build() = Notification("$title: $text")
  }

  companion object {
    const val CATEGORY_SERVICE = "service"
    const val FOREGROUND_SERVICE_IMMEDIATE = 1
  }
}
