import { type ChildProcess, spawn } from 'node:child_process'

/** Copies first, so that the swap itself is two renames; the old application comes back when the second one fails. */
const SCRIPT = `
pid=$1 new=$2 app=$3
shift 3
while kill -0 "$pid" 2>/dev/null; do sleep 0.3; done
rm -rf "$app.new" "$app.old"
if command -v ditto >/dev/null 2>&1; then ditto "$new" "$app.new"; else cp -a "$new" "$app.new"; fi ||
  { rm -rf "$app.new"; exit 1; }
mv "$app" "$app.old" || { rm -rf "$app.new"; exit 1; }
mv "$app.new" "$app" || { mv "$app.old" "$app"; exit 1; }
rm -rf "$app.old" "$(dirname "$new")"
[ $# -eq 0 ] || nohup "$@" >/dev/null 2>&1 &
exit 0
`

interface Swap {
  /** The process that must have ended first. */
  pid: number
  newApp: string
  app: string
  /** Starts the new version afterwards. */
  reopen?: string[] | null
}

/** Puts a new version in the place of the running one as soon as that has ended. */
export function swapAfterExit({ pid, newApp, app, reopen }: Swap): ChildProcess {
  const child = spawn('bash', ['-c', SCRIPT, 'swap', String(pid), newApp, app, ...(reopen ?? [])], {
    detached: true,
    stdio: 'ignore',
    cwd: '/',
  })
  child.unref()
  return child
}
