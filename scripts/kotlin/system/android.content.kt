package android.content

import android.app.ActivityManager
import android.app.AlarmManager
import android.content.pm.PackageManager
import android.net.ConnectivityManager
import android.net.Uri
import android.os.PersistableBundle
import android.os.PowerManager
import phone.Phone

abstract class Context {
  abstract val packageName: String
  abstract val packageManager: PackageManager
  abstract fun getSystemService(name: String): Any?
  abstract fun startService(intent: Intent): ComponentName?
  abstract fun startActivity(intent: Intent)
  abstract fun unregisterReceiver(receiver: BroadcastReceiver)

  companion object {
    const val ACTIVITY_SERVICE = "activity"
    const val ALARM_SERVICE = "alarm"
    const val CLIPBOARD_SERVICE = "clipboard"
    const val CONNECTIVITY_SERVICE = "connectivity"
    const val POWER_SERVICE = "power"
    const val LAYOUT_INFLATER_SERVICE = "layout_inflater"
  }
}

open class ContextWrapper(val baseContext: Context?) : Context() {
  override val packageName = "chat.pelio.app"
  override val packageManager = PackageManager()
  override fun getSystemService(name: String): Any? = when (name) {
    ACTIVITY_SERVICE -> ActivityManager()
    ALARM_SERVICE -> AlarmManager()
    CLIPBOARD_SERVICE -> ClipboardManager()
    CONNECTIVITY_SERVICE -> ConnectivityManager()
    POWER_SERVICE -> PowerManager()
    else -> null
  }
  override fun startService(intent: Intent): ComponentName? {
    Phone.start(intent.type!!)
    return intent.component
  }
  override fun startActivity(intent: Intent) {
    check(intent.action in Phone.pages) { "No such page" }
    Phone.opened.add(intent.action)
  }
  override fun unregisterReceiver(receiver: BroadcastReceiver) {
    check(Phone.receivers.remove(receiver)) { "Not registered" }
  }
}

data class ComponentName(val type: Class<*>)

class Intent private constructor(val action: String?, val type: Class<*>?) {
  constructor() : this(null, null as Class<*>?)
  constructor(action: String) : this(action, null as Class<*>?)
  constructor(action: String, data: Uri?) : this(action, null as Class<*>?)
  constructor(context: Context, type: Class<*>) : this(null, type)
  val component = type?.let(::ComponentName)
  fun setPackage(name: String?): Intent = this
  fun addFlags(flags: Int): Intent = this

  companion object {
    const val FLAG_ACTIVITY_NEW_TASK = 0x10000000
  }
}

class IntentFilter(action: String)

abstract class BroadcastReceiver {
  abstract fun onReceive(context: Context, intent: Intent)
}

class ClipDescription {
  var extras: PersistableBundle? = null
}

class ClipData {
  val description = ClipDescription()

  companion object {
    @JvmStatic fun newPlainText(label: CharSequence?, text: CharSequence) = ClipData()
  }
}

class ClipboardManager {
  fun setPrimaryClip(clip: ClipData) = Unit
}
