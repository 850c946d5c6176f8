package android.os

import phone.Phone

interface IBinder

class Build {
  companion object {
    const val MANUFACTURER = ""
  }

  class VERSION {
    companion object {
      @JvmField val SDK_INT = 36
    }
  }
}

class Bundle {
  fun getInt(key: String): Int = 0
}

class PersistableBundle {
  fun putBoolean(key: String, value: Boolean) = Unit
}

class SystemClock {
  companion object {
    @JvmStatic fun elapsedRealtime(): Long = Phone.now
  }
}

class PowerManager {
  val isPowerSaveMode = false
  fun isIgnoringBatteryOptimizations(packageName: String) = false
  fun newWakeLock(level: Int, tag: String) = WakeLock()

  class WakeLock {
    val isHeld get() = Phone.now < Phone.awakeUntil
    fun setReferenceCounted(value: Boolean) = Unit
    /** The span of a lock that counts nothing begins anew. */
    fun acquire(timeout: Long) {
      Phone.awakeUntil = Phone.now + timeout
    }
    fun release() {
      Phone.awakeUntil = Phone.now
    }
  }

  companion object {
    const val PARTIAL_WAKE_LOCK = 1
  }
}
