/*
 * Starts the host in a fixed order. Process-wide handlers, the scratch folder and the claim on the
 * user data come first; then the shell starts while the cache, FFmpeg and the families are set up
 * beside it. Once all of these are done, the socket, the routes and the listeners are hooked in,
 * and the window opens last. The `app` object carries the shell and the main window from there to
 * the error report and the warning dialog.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { inWords, NO_FFMPEG } from '@/common/reasons'
import { registerAccounts } from '@/host/accounts'
import { SOCKET_PATH, SYNC_PATH } from '@/host/bridge/wire'
import { BUILD_DIR, isHeadless, isJobRunner, pagesDir } from '@/host/environment'
import { exportsNote } from '@/host/export'
import { messageOf, reasonOf } from '@/host/ground'
import { acceptPage, answerNow, notifyPages } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { restoreReversed } from '@/host/media-handlers'
import { allowChosen, loadConfig, saveConfig, systemFolder, validatePath } from '@/host/paths'
import { projectManager } from '@/host/projects'
import { registerLocalMedia } from '@/host/protocol'
import { initCacheDir } from '@/host/system'
import { startAutoUpdate } from '@/host/update'
import { askDisksInTurn } from '@/platform/disks'
import { type LastFolders, openOutside, type Shell, type ShellOptions, startShell } from '@/platform/shell'
import { startBackends } from './backends'
import { app } from './context'
import { registerFamilies } from './families'
import { pageEngineSwitches, showsRawColours, thisMachine } from './graphicsMode'
import { recordGraphics } from './graphicsRecord'
import { createWindow } from './mainWindow'
import { startOAuthListener } from './oauthListener'
import { claimUserData } from './otherComputer'
import { places } from './places'
import { quit } from './quit'
import { claimScratchFolder } from './scratch'

const TRASH_EVERY_MS = 6 * 60 * 60 * 1000

/**
 * Takes work that is already running and returns at once. A failure ends here as a warning in the
 * log, so it neither stops the start nor surfaces as an unhandled rejection.
 */
const inBackground = (label: string, work: Promise<unknown>) =>
  void work.catch((error) => console.warn(`[Main] ${label} failed:`, messageOf(error)))

function followProcessEvents() {
  // Without this a lost terminal is an error, whose report is the next one, and so on for ever.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  // A handler replaces Node's default of ending at once on these signals, so `quit` gets its turn.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void quit())
  let isShowing = false
  // Each error is logged, but only one dialog is open at a time: what arrives meanwhile, or before
  // `app.shell` is set, stays in the log alone.
  const report = async (error: unknown) => {
    console.error('Uncaught Exception:', error)
    if (isShowing || !app.shell) return
    isShowing = true
    const message = { type: 'error', title: 'Unerwarteter Fehler', message: messageOf(error) } as const
    // A dialog that fails must not throw here, or `isShowing` would stay true and no later error
    // would be shown.
    await app.shell.showMessage(app.mainWindow, message).catch(() => {})
    isShowing = false
  }
  process.on('uncaughtException', report)
  process.on('unhandledRejection', (reason) => console.error('Unhandled Rejection:', reason))
}

function windowScript() {
  const script = readFileSync(join(BUILD_DIR, 'window', 'window.js'), 'utf8')
  // The flag stands before the script, so it is already set when the script's own code runs.
  return `globalThis.zerquillShowsRawColours = ${showsRawColours(thisMachine())};\n${script}`
}

/**
 * Runs inside the page. The last `then` drops the load event, so the result is undefined whichever
 * branch was taken.
 */
const LOADED = `new Promise((ready) => {
  if (document.readyState === 'complete') ready()
  else addEventListener('load', ready, { once: true })
}).then(() => {})`

/** Hardly anything works without it, and each part of the program would say so in its own way. */
async function warnOfMissing(shell: Shell, message: string) {
  await app.mainWindow?.evaluate(LOADED)
  await shell.showMessage(app.mainWindow, { type: 'warning', message })
}

/** Brings the application up: what the pages ask for is there before their window is. */
export async function startApplication() {
  followProcessEvents()
  askDisksInTurn()
  const userData = systemFolder('userData')
  // Child processes inherit `process.env`, so the temporary folder must be set before the shell or
  // a backend starts.
  await claimScratchFolder()
  const options: ShellOptions = {
    profileDir: join(userData, 'browser'),
    pagesDir: pagesDir(),
    pagesServer: isJobRunner() ? null : process.env.ZRQ_PAGES_SERVER,
    windowScript: windowScript(),
    headless: isHeadless(),
    crashDumpsDir: join(userData, 'Crashpad'),
    debugPort: process.env.ZRQ_TEST === '1',
    switches: pageEngineSwitches(thisMachine()),
    openExternal: (address) => void openOutside(address),
    places,
    lastFolders: loadConfig().lastFolders as LastFolders | undefined,
    onFolders: (lastFolders) => saveConfig({ lastFolders }),
    onChosen: allowChosen,
    leavingNote: exportsNote,
    downloadsFolder: systemFolder('downloads'),
    reasonOf: (error) => inWords(reasonOf(error)),
  }
  if (!(await claimUserData(options))) return quit()
  // Not awaited yet: the shell comes up while the work below runs, and `await starting` collects
  // it.
  const starting = startShell(options)
  inBackground('sweepPendingDeletes', projectManager.sweepPendingDeletes())
  const emptyTrash = () => inBackground('purgeExpiredTrash', projectManager.purgeExpiredTrash())
  emptyTrash()
  // Some people never close it.
  setInterval(emptyTrash, TRASH_EVERY_MS).unref()
  // One rejection here ends the start before any window is made.
  await Promise.all([initCacheDir(), ffmpegHandler.initialize(), registerFamilies()])

  const shell = await starting
  app.shell = shell
  // Socket and route are in place before `createWindow`, because a page connects as soon as it
  // loads.
  shell.onSocket(SOCKET_PATH, acceptPage)
  shell.route(SYNC_PATH, answerNow)
  registerAccounts(shell)
  registerLocalMedia(shell, { validate: validatePath, restore: restoreReversed })
  shell.onStopped(() => void quit())
  // The job runner would take the sign-ins of the copy that the user has open.
  if (!isJobRunner()) startOAuthListener((callback) => notifyPages('oauth:callback', callback))

  // A test that breaks off must not leave the application behind.
  process.on('disconnect', () => void quit())
  process.on('message', (message: { kind: string; paths: string[] }) => {
    if (message.kind === 'chooseFiles') shell.answerNextDialog(message.paths)
  })

  await createWindow(shell)
  // In the background, since it waits for the page to load and then for the dialog.
  if (!ffmpegHandler.initialized) inBackground('warning', warnOfMissing(shell, NO_FFMPEG))
  void recordGraphics(shell)
  void startBackends()
  // Passed as a function, so the window is looked up at each call and not fixed now.
  void startAutoUpdate({ hasWindow: () => app.mainWindow !== null, quit })
}
