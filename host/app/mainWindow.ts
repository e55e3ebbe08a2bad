import { appendFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { BUILD_DIR, isJobRunner } from '@/host/environment'
import { handle, lastAction, lastHeartbeat } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { getCurrentProjectPath } from '@/host/projects'
import type { Crash, Shell, ShellWindow } from '@/platform/shell'
import { openConsoleLog } from './consoleLog'
import { app } from './context'
import { crashMessage, crashRecord, type LastWords, trackCrashLine } from './crashRecord'
import { isVideoDecodedInSoftware, thisMachine } from './graphicsMode'
import { getGraphicsRecord } from './graphicsRecord'
import { isQuitting, quit } from './quit'

/** The project that was open when the page died. */
let interrupted: string | null = null

function lastWords(): LastWords {
  const { __zrq_lastCacheMgrPhase: cachePhase = null } = globalThis as { __zrq_lastCacheMgrPhase?: string }
  return {
    request: lastAction.text,
    requestAt: lastAction.at,
    heartbeat: lastHeartbeat.at ? lastHeartbeat.text : null,
    heartbeatAt: lastHeartbeat.at,
    cachePhase,
    graphics: getGraphicsRecord(),
    decodesInSoftware: isVideoDecodedInSoftware(thisMachine()),
  }
}

/** Writes down why the page died and offers to load it again. */
async function onCrashed(shell: Shell, window: ShellWindow, crash: Crash) {
  const now = Date.now()
  const words = lastWords()
  const record = crashRecord(crash, words, now)
  console.error(record)
  try {
    const userData = systemFolder('userData')
    appendFileSync(join(userData, 'renderer-crashes.log'), `${record}\n`)
    const trackLine = trackCrashLine(crash, words, now)
    if (trackLine) appendFileSync(join(userData, 'videotrack-crashes.log'), `${trackLine}\n`)
  } catch {
    // the user still gets the dialog
  }

  interrupted = getCurrentProjectPath()
  const message = crashMessage(crash, interrupted !== null)
  await window.clear()
  if (!message || isJobRunner()) return
  const answer = await shell.showMessage(null, {
    type: 'error',
    title: 'Zerquill',
    ...message,
    buttons: [interrupted ? 'Weiterarbeiten' : 'Neu laden', 'Beenden'],
    cancelId: 0,
  })
  if (answer !== 0) await quit()
  else if (!window.closed && !isQuitting()) await window.reload()
}

export async function createWindow(shell: Shell) {
  handle('project:takeInterrupted', () => {
    const path = interrupted
    interrupted = null
    return path
  })
  const window = await shell.openWindow({
    path: process.env.ZRQ_START_PAGE || '/',
    pageScript: readFileSync(join(BUILD_DIR, 'bridge', 'bridge.js'), 'utf8'),
    width: 1920,
    height: 1080,
    minWidth: 1366,
    minHeight: 768,
    centered: true,
  })
  app.mainWindow = window
  window.on('console', openConsoleLog(systemFolder('userData')))
  window.on('crashed', (crash) => {
    onCrashed(shell, window, crash).catch((error) => console.error('[RendererCrash] not shown:', error))
  })
  window.on('unresponsive', () => {
    const request = lastAction.text || 'unknown'
    const heartbeat = lastHeartbeat.text || 'unknown'
    console.warn(
      `[RendererCrash] renderer became unresponsive (lastAction=${request}, lastRenderer=${heartbeat})`,
    )
  })
  window.on('closed', () => {
    app.mainWindow = null
    void quit()
  })
}
