package androidx.core.content

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.content.IntentFilter
import phone.Phone

class ContextCompat {
  companion object {
    const val RECEIVER_NOT_EXPORTED = 4
    @JvmStatic
    fun registerReceiver(
      context: Context,
      receiver: BroadcastReceiver?,
      filter: IntentFilter,
      flags: Int,
    ): Intent? {
      receiver?.let(Phone.receivers::add)
      return null
    }
  }
}
