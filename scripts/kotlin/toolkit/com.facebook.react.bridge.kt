package com.facebook.react.bridge

import android.content.ContextWrapper
import com.facebook.react.common.LifecycleState
import com.facebook.react.modules.appregistry.AppRegistry
import phone.Phone

interface JavaScriptModule

class WritableMap {
  val values = mutableMapOf<String, Any?>()
  fun putString(key: String, value: String?) = values.set(key, value)
  fun putBoolean(key: String, value: Boolean) = values.set(key, value)
  fun copy() = this
}

object Arguments {
  fun createMap() = WritableMap()
}

/** The program: the tasks that it was told to begin, and the events that it heard of. */
class ReactContext : ContextWrapper(Phone.app) {
  val tasks = mutableListOf<String>()
  val events = mutableListOf<String>()
  val lifecycleState = LifecycleState.RESUMED
  fun hasActiveReactInstance() = true
  fun emitDeviceEvent(name: String, event: WritableMap? = null) {
    events.add("$name ${event?.values}")
  }

  @Suppress("UNCHECKED_CAST", "UNUSED_PARAMETER")
  fun <Module : JavaScriptModule> getJSModule(type: Class<Module>) =
    object : AppRegistry {
      override fun runApplication(appKey: String, appParameters: WritableMap) = Unit
      override fun unmountApplicationComponentAtRootTag(rootNodeTag: Int) = Unit
      override fun startHeadlessTask(taskId: Int, taskKey: String, data: WritableMap) {
        tasks.add(taskKey)
      }
    } as Module
}

object ReactSoftExceptionLogger {
  fun logSoftException(category: String, cause: Throwable): Unit = throw cause
}

object UiThreadUtil {
  fun assertOnUiThread() = Unit
  fun runOnUiThread(work: Runnable) = Phone.post(work)
  fun runOnUiThread(work: Runnable, delayMs: Long) = Phone.post(work, delayMs)
  fun removeOnUiThread(work: Runnable) = Phone.remove(work)
}
