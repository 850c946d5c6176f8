package android.app

import android.content.Context
import android.content.ContextWrapper
import android.content.Intent
import android.os.IBinder
import phone.Phone

open class Activity : ContextWrapper(null)

class Notification(val text: String)

abstract class Service : ContextWrapper(Phone.app) {
  abstract fun onBind(intent: Intent?): IBinder?
  open fun onStartCommand(intent: Intent?, flags: Int, startId: Int): Int = START_STICKY
  open fun onTaskRemoved(rootIntent: Intent?) = Unit
  open fun onDestroy() = Unit
  fun stopSelf(startId: Int) = Phone.stop(this, startId)

  companion object {
    const val START_STICKY = 1
    const val START_NOT_STICKY = 2
  }
}

class PendingIntent {
  companion object {
    const val FLAG_IMMUTABLE = 1 shl 26
    @JvmStatic
    fun getActivity(context: Context, code: Int, intent: Intent, flags: Int) = PendingIntent()
    @JvmStatic
    fun getBroadcast(context: Context, code: Int, intent: Intent, flags: Int) = PendingIntent()
  }
}

class AlarmManager {
  fun setAndAllowWhileIdle(type: Int, at: Long, operation: PendingIntent) {
    Phone.alarmAt = at
  }
  fun cancel(operation: PendingIntent) {
    Phone.alarmAt = null
  }

  companion object {
    const val ELAPSED_REALTIME_WAKEUP = 2
  }
}

class ActivityManager {
  val isBackgroundRestricted = false
  fun getHistoricalProcessExitReasons(packageName: String?, process: Int, most: Int) =
    listOf<ApplicationExitInfo>()
}

class ApplicationExitInfo(val reason: Int) {
  companion object {
    const val REASON_EXCESSIVE_RESOURCE_USAGE = 9
  }
}
