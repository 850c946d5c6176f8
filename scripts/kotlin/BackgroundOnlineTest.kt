package chat.pelio.platform

import android.content.Intent
import android.net.Network
import com.facebook.react.jstasks.HeadlessJsTaskContext
import phone.Phone

private const val MINUTE = 60_000L
private val module = VelmarBackgroundOnline()
private val program = module.definition()
private val react = module.appContext.reactContext
private val answers = mutableListOf<String>()

private fun start(owner: String) =
  program.call("start", owner, "Online", "for $owner") { answers.add("$owner $it") }

private fun stop(owner: String) = program.call("stop", owner)

/** React Native's timers stand still in the background without one. */
private fun hasTask() = HeadlessJsTaskContext.getInstance(react).hasActiveTasks()

private fun expect(name: String, actual: Any?, wanted: Any?) =
  check(actual == wanted) { "$name: $actual instead of $wanted" }

/** Nothing is left of a service that has ended. */
private fun expectSilence() {
  Phone.pass()
  expect("service", Phone.service, null)
  expect("notification", Phone.shown, null)
  expect("task", hasTask(), false)
  expect("alarm", Phone.alarmAt, null)
  expect("receivers", Phone.receivers.size + Phone.networkCallbacks.size, 0)
  expect("awake", Phone.awakeUntil > Phone.now, false)
}

private val tests = mapOf<String, () -> Unit>(
  "runs, says what it is told, and ends with its owner" to {
    start("a")
    expect("answers before the system has begun", answers, listOf<String>())
    Phone.pass()
    expect("answers", answers, listOf("a true"))
    expect("notification", Phone.shown, "Online: for a")
    expect("tasks", react.tasks, listOf("VelmarBackgroundOnline"))
    expect("task", hasTask(), true)
    expect("update", program.call("update", "a", "new"), true)
    expect("notification", Phone.shown, "Online: new")
    expect("update of another", program.call("update", "b", "other"), false)
    expect("another runs", program.call("isRunning", "b"), false)
    stop("b")
    expect("runs", program.call("isRunning", "a"), true)
    stop("a")
    expect("runs", program.call("isRunning", "a"), false)
  },
  "a stop overtakes a start" to {
    start("a")
    stop("a")
    Phone.pass()
    expect("answers", answers, listOf("a false"))
  },
  "a new owner follows at once, whatever the system has begun" to {
    start("a")
    stop("a")
    start("b")
    Phone.pass()
    stop("b")
    start("c")
    Phone.pass()
    start("d")
    stop("c")
    Phone.pass()
    expect("answers", answers, listOf("a false", "b true", "c true", "d true"))
    expect("notification", Phone.shown, "Online: for d")
    expect("task", hasTask(), true)
    stop("d")
  },
  "a refusal is an answer" to {
    Phone.isRefusing = true
    start("late")
    Phone.isRefusing = false
    start("later")
    Phone.isRefusing = true
    Phone.pass()
    Phone.isRefusing = false
    expect("answers", answers, listOf("late false", "later false"))
  },
  "out of sight it says something else, but begins nothing" to {
    start("a")
    Phone.pass()
    Phone.isRefusing = true
    expect("update", program.call("update", "a", "new"), true)
    start("b")
    expect("answers", answers, listOf("a true", "b true"))
    Phone.isRefusing = false
    stop("b")
  },
  "runs only where the person can see it" to {
    Phone.areNotificationsEnabled = false
    expect("permission", program.call("getNotificationDeliveryPermission"), 0)
    start("a")
    Phone.pass()
    Phone.areNotificationsEnabled = true
    expect("permission", program.call("getNotificationDeliveryPermission"), 1)
    start("b")
    Phone.pass()
    Phone.hiddenChannels.add("background-online")
    expect("update", program.call("update", "b", "new"), false)
    Phone.hiddenChannels.clear()
    expect("answers", answers, listOf("a false", "b true"))
  },
  "the phone may sleep, but for short spans" to {
    start("a")
    Phone.pass()
    val begun = Phone.now
    Phone.pass(5_000)
    program.call("getNotificationDeliveryPermission")
    expect("awake for a message", Phone.awakeUntil - begun, 15_000L)
    for (alarm in 1..3) {
      Phone.pass(begun + alarm * 9 * MINUTE - Phone.now)
      expect("awake for alarm $alarm", Phone.awakeUntil - Phone.now, 5_000L)
    }
    program.call("update", "a", "away")
    expect("awake without a connection", Phone.awakeUntil - Phone.now, 45_000L)
    Phone.pass(9 * MINUTE)
    expect("awake for an alarm without one", Phone.awakeUntil - Phone.now, 45_000L)
    program.call("update", "a", "for a")
    expect("awake with a new one", Phone.awakeUntil - Phone.now, 10_000L)
    Phone.network = null
    program.call("update", "a", "away")
    Phone.pass(9 * MINUTE)
    expect("awake for an alarm without a network", Phone.awakeUntil - Phone.now, 5_000L)
    program.call("watchNetwork", "a")
    Phone.network = Network()
    for (callback in Phone.networkCallbacks) callback.onAvailable(Network())
    expect("awake for a new network", Phone.awakeUntil - Phone.now, 45_000L)
    program.call("unwatchNetwork", "a")
    stop("a")
    program.call("getNotificationDeliveryPermission")
  },
  "has the connection looked at with every alarm, and when the person leaves" to {
    program.leave()
    start("a")
    Phone.pass(MINUTE)
    program.leave()
    Phone.pass(9 * MINUTE)
    expect("looks", react.events, List(2) { "VelmarBackgroundAlarm null" })
    stop("a")
  },
  "tells the owner that asked of the network" to {
    val network = Network()
    Phone.network = null
    program.call("watchNetwork", "a")
    program.call("watchNetwork", "b")
    Phone.network = network
    program.call("unwatchNetwork", "a")
    for (callback in Phone.networkCallbacks) {
      callback.onAvailable(network)
      callback.onBlockedStatusChanged(network, true)
    }
    program.call("unwatchNetwork", "b")
    val reports = listOf("a" to false, "b" to false, "b" to true, "b" to false)
    val events = reports.map { (owner, available) ->
      "VelmarBackgroundNetwork {owner=$owner, available=$available}"
    }
    expect("events", react.events, events)
  },
  "opens the nearest page that the phone has" to {
    Phone.pages = setOf("android.settings.APPLICATION_DETAILS_SETTINGS")
    program.call("openBatterySettings")
    expect("pages", Phone.opened, Phone.pages.toList())
  },
  "ends when the app is swiped away" to {
    start("a")
    Phone.pass()
    val service = Phone.service!!.service
    service.onTaskRemoved(Intent(Phone.app, String::class.java))
    expect("runs after another task", program.call("isRunning", "a"), true)
    service.onTaskRemoved(Intent(Phone.app, Phone.page))
    expect("runs", program.call("isRunning", "a"), false)
  },
  "ends with the program" to {
    start("a")
    Phone.pass()
    program.call("watchNetwork", "a")
    program.end()
  },
)

fun main() {
  for ((name, test) in tests) {
    answers.clear()
    react.events.clear()
    try {
      test()
      expectSilence()
    } catch (fault: Throwable) {
      println("✗ $name")
      throw fault
    }
  }
  println("${tests.size} passed")
}
