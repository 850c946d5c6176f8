package faults

import android.app.Service
import com.facebook.react.bridge.Arguments
import com.facebook.react.bridge.ReactContext
import com.facebook.react.jstasks.HeadlessJsTaskConfig
import com.facebook.react.jstasks.HeadlessJsTaskContext
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.Queues
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Every line that says so has a fault. */
class Faults : Module() {
  override fun definition() = ModuleDefinition {
    Name(1) // fault
    AsyncFunction("a") { text: String, promise: Promise -> promise.resolved(text) } // fault
    AsyncFunction("b") { text: String -> text.nothing() } // fault
    AsyncFunction("c") { text: String -> text }.runOnQueue(Queues.OTHER) // fault
    OnDestroy { appContext.reactContexts } // fault
  }

  fun report(react: ReactContext, service: Service) {
    react.emitDeviceEvents("a") // fault
    react.emitDeviceEvent(1) // fault
    Arguments.createMap().putBoolean("a", "b") // fault
    HeadlessJsTaskConfig("a", "b") // fault
    HeadlessJsTaskContext.getInstance(react).startTask(1) // fault
    service.stopSelf("a") // fault
  }
}
