import { spawn } from 'node:child_process'

/** Shows a message of the desktop, where there is one that takes them. */
export function tellDesktop(title: string, text: string) {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return
  // A text may begin with a dash, as the name of a file does.
  const child = spawn('notify-send', ['--app-name=Zerquill', '--', title, text], { stdio: 'ignore' })
  child.on('error', () => {})
  child.unref()
}
