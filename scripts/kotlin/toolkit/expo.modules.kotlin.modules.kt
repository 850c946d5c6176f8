package expo.modules.kotlin.modules

import com.facebook.react.bridge.ReactContext
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.Queues

class AppContext {
  val reactContext = ReactContext()
}

abstract class Module {
  val appContext = AppContext()
  abstract fun definition(): ModuleDefinition
}

fun ModuleDefinition(define: ModuleDefinition.() -> Unit) = ModuleDefinition().apply(define)

/** The functions of a module, to be called as the program does. */
class ModuleDefinition {
  private val functions = mutableMapOf<String, (List<String>, Promise) -> Any?>()
  var end = {}
    private set
  var leave = {}
    private set

  /** The answer; one that comes later goes to the promise. */
  fun call(name: String, vararg values: String, promise: Promise = Promise {}): Any? =
    functions.getValue(name)(values.toList(), promise)

  fun Name(name: String) = check(name.isNotEmpty())

  fun OnDestroy(body: () -> Unit) {
    end = body
  }

  fun OnActivityEntersBackground(body: () -> Unit) {
    leave = body
  }

  fun Function(name: String, body: () -> Any?) = add(name) { _, _ -> body() }

  fun AsyncFunction(name: String, body: () -> Any?) = add(name) { _, _ -> body() }

  @Suppress("UNCHECKED_CAST")
  fun <Value> AsyncFunction(name: String, body: (Value) -> Any?) =
    add(name) { (a), _ -> body(a as Value) }

  fun AsyncFunction(name: String, body: (String, String) -> Any?) =
    add(name) { (a, b), _ -> body(a, b) }

  fun AsyncFunction(name: String, body: (String, String, String, Promise) -> Any?) =
    add(name) { (a, b, c), promise -> body(a, b, c, promise) }

  private fun add(name: String, function: (List<String>, Promise) -> Any?): AsyncFunction {
    functions[name] = function
    return AsyncFunction()
  }
}

class AsyncFunction {
  fun runOnQueue(queue: Queues) = queue
}
