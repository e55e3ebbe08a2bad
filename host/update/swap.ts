import { type ChildProcess, spawn } from 'node:child_process'
import { join, parse } from 'node:path'

/**
 * Copies first, so that the swap itself is two renames; the old application comes back when the second one fails. Whoever
 * has started that again meanwhile keeps it until they quit: it finds the new version waiting, too. What users have put
 * beside the program, such as their `.env`, goes to the new one.
 */
const SCRIPT = `
pid=$1 new=$2 app=$3
shift 3
remove_old() {
  for own in "$app.old"/* "$app.old"/.[!.]*; do
    [ ! -e "$own" ] || [ -e "$app/\${own##*/}" ] || mv "$own" "$app/" || return 1
  done
  rm -rf "$app.old"
}
while kill -0 "$pid" 2>/dev/null; do sleep 0.3; done
rm -rf "$app.new"
remove_old || exit 1
if command -v ditto >/dev/null 2>&1; then ditto "$new" "$app.new"; else cp -a "$new" "$app.new"; fi ||
  { rm -rf "$app.new"; exit 1; }
started() { ps -A -ww -o command= | grep -F -e "$app/host/main.js" -e "$app/Contents/MacOS/" | grep -Fv -e "swap $pid " -e "grep "; }
[ -z "$(started)" ] || { rm -rf "$app.new"; exit 1; }
mv "$app" "$app.old" || { rm -rf "$app.new"; exit 1; }
mv "$app.new" "$app" || { mv "$app.old" "$app"; exit 1; }
remove_old
rm -rf "$(dirname "$new")"
[ $# -eq 0 ] || nohup "$@" >/dev/null 2>&1 &
exit 0
`

/** The same for a system without a shell: the new version's own program does it, since that of the old one is in use. */
const STEPS = `
const { cpSync, existsSync, readdirSync, renameSync, rmSync } = require('node:fs')
const [pid, fresh, app, ...open] = process.argv.slice(1)
const pause = (ms) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
const remove = (path) => rmSync(path, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 })
const isRunning = () => {
  try {
    return process.kill(Number(pid), 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}
// Scanners for viruses hold a folder for a moment.
const move = (from, to) => {
  for (let tries = 1; ; tries++) {
    try {
      return renameSync(from, to)
    } catch (error) {
      if (tries === 50) throw error
      pause(200)
    }
  }
}
const takeOwn = () => {
  const names = existsSync(app + '.old') ? readdirSync(app + '.old') : []
  for (const own of names) if (!existsSync(app + '/' + own)) move(app + '.old/' + own, app + '/' + own)
}
while (isRunning()) pause(300)
remove(app + '.new')
takeOwn()
remove(app + '.old')
try {
  cpSync(fresh, app + '.new', { recursive: true, verbatimSymlinks: true, preserveTimestamps: true })
  move(app, app + '.old')
  move(app + '.new', app)
} catch (error) {
  if (!existsSync(app) && existsSync(app + '.old')) move(app + '.old', app)
  remove(app + '.new')
  throw error
}
takeOwn()
if (open.length > 0)
  require('node:child_process').spawn(open[0], open.slice(1), { detached: true, stdio: 'ignore' }).unref()
remove(app + '.old')
`

interface Swap {
  /** The process that must have ended first. */
  pid: number
  newApp: string
  app: string
  /** Starts the new version afterwards. */
  reopen?: string[] | null
  /** Does the swap; without one it is the system's shell. */
  program?: string | null
}

/** Puts a new version in the place of the running one as soon as that has ended. */
export function swapAfterExit({
  pid,
  newApp,
  app,
  reopen,
  program = process.platform === 'win32' ? join(newApp, 'node.exe') : null,
}: Swap): ChildProcess {
  const places = [String(pid), newApp, app, ...(reopen ?? [])]
  const [command, args] = program
    ? [program, ['-e', STEPS, '--', ...places]]
    : ['bash', ['-c', SCRIPT, 'swap', ...places]]
  const child = spawn(command, args, {
    detached: true,
    stdio: 'ignore',
    // No folder is in use that has to move.
    cwd: parse(app).root || '/',
    windowsHide: true,
  })
  child.unref()
  return child
}
