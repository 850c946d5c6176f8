package chat.pelio.platform

import com.facebook.react.bridge.ReactContext
import com.facebook.react.jstasks.HeadlessJsTaskContext
import phone.Phone

private const val MINUTE = 60_000L
private val react = ReactContext()
private val answers = mutableListOf<String>()

private fun start(owner: String) =
  BackgroundOnlineService.start(OnlineRequest(react, owner, "Online", owner)) {
    answers.add("$owner $it")
  }

private fun isTimerAlive() = HeadlessJsTaskContext.getInstance(react).hasActiveTasks()

private fun expect(name: String, actual: Any?, wanted: Any?) =
  check(actual == wanted) { "$name: $actual instead of $wanted" }

/** Nothing is left of a service that has ended. */
private fun expectSilence() {
  Phone.pass()
  expect("service", Phone.service, null)
  expect("notification", Phone.shown, null)
  expect("task", isTimerAlive(), false)
  expect("alarm", Phone.alarmAt, null)
  expect("receivers", Phone.receivers.size, 0)
  expect("awake", Phone.awakeUntil > Phone.now, false)
}

private val tests = mapOf<String, () -> Unit>(
  "runs, says what it is told, and ends with its owner" to {
    start("a")
    expect("answers before the system has begun", answers, listOf<String>())
    Phone.pass()
    expect("answers", answers, listOf("a true"))
    expect("notification", Phone.shown, "Online: a")
    expect("task", isTimerAlive(), true)
    expect("update", BackgroundOnlineService.update("a", "new"), true)
    expect("notification", Phone.shown, "Online: new")
    expect("update of another", BackgroundOnlineService.update("b", "other"), false)
    expect("another runs", BackgroundOnlineService.isRunning("b"), false)
    BackgroundOnlineService.stop("b")
    expect("runs", BackgroundOnlineService.isRunning("a"), true)
    BackgroundOnlineService.stop("a")
    expect("runs", BackgroundOnlineService.isRunning("a"), false)
  },
  "a stop overtakes a start" to {
    start("a")
    BackgroundOnlineService.stop("a")
    Phone.pass()
    expect("answers", answers, listOf("a false"))
  },
  "a new owner follows at once, whatever the system has begun" to {
    start("a")
    BackgroundOnlineService.stop("a")
    start("b")
    Phone.pass()
    BackgroundOnlineService.stop("b")
    start("c")
    Phone.pass()
    start("d")
    BackgroundOnlineService.stop("c")
    Phone.pass()
    expect("answers", answers, listOf("a false", "b true", "c true", "d true"))
    expect("notification", Phone.shown, "Online: d")
    expect("task", isTimerAlive(), true)
    BackgroundOnlineService.stop("d")
  },
  "a refusal is an answer" to {
    Phone.isRefusing = true
    start("too late to begin")
    Phone.isRefusing = false
    start("too late to be shown")
    Phone.isRefusing = true
    Phone.pass()
    Phone.isRefusing = false
    expect("answers", answers, listOf("too late to begin false", "too late to be shown false"))
  },
  "out of sight it says something else, but begins nothing" to {
    start("a")
    Phone.pass()
    Phone.isRefusing = true
    expect("update", BackgroundOnlineService.update("a", "new"), true)
    start("b")
    expect("answers", answers, listOf("a true", "b true"))
    Phone.isRefusing = false
    BackgroundOnlineService.stop("b")
  },
  "runs only where the person can see it" to {
    Phone.areNotificationsEnabled = false
    start("a")
    Phone.pass()
    Phone.areNotificationsEnabled = true
    start("b")
    Phone.pass()
    Phone.hiddenChannels.add("background-online")
    expect("update", BackgroundOnlineService.update("b", "new"), false)
    Phone.hiddenChannels.clear()
    expect("answers", answers, listOf("a false", "b true"))
  },
  "the phone may sleep, but for short spans" to {
    start("a")
    Phone.pass()
    val begun = Phone.now
    Phone.pass(5_000)
    BackgroundOnlineService.noteNews()
    expect("awake for the start", Phone.awakeUntil - begun, 45_000L)
    Phone.pass(MINUTE)
    BackgroundOnlineService.noteNews()
    expect("awake for a message", Phone.awakeUntil - Phone.now, 10_000L)
    for (alarm in 1..3) {
      Phone.pass(begun + alarm * 9 * MINUTE - Phone.now)
      expect("awake for alarm $alarm", Phone.awakeUntil - Phone.now, 45_000L)
    }
    BackgroundOnlineService.stop("a")
    BackgroundOnlineService.noteNews()
  },
  "swiping the app away ends it" to {
    start("a")
    Phone.pass()
    Phone.service!!.service.onTaskRemoved(null)
    expect("runs", BackgroundOnlineService.isRunning("a"), false)
  },
)

fun main() {
  for ((name, test) in tests) {
    answers.clear()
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
