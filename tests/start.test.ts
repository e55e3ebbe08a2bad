/*
 * Starts the whole app and looks at what its window does first: whether the page reaches the host
 * and leaves a pinch alone, and whether a missing FFmpeg brings up a dialog.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from './app'

test('the window opens, reaches the host and leaves nothing behind', async () => {
  const app = await startApp()
  const info = await app.page.evaluate(() => desktopApi!.system.getInfo())
  expect(info.userDataPath).toBe(app.userData)

  // A touchpad's pinch is for the page, which alone knows what to enlarge.
  const browser = await app.page.createCDPSession()
  const pinch = { x: 300, y: 300, scaleFactor: 2, gestureSourceType: 'mouse' } as const
  await browser.send('Input.synthesizePinchGesture', pinch)
  // Had the browser itself enlarged the page, this would be 2, the factor of the pinch.
  expect(await app.page.evaluate(() => visualViewport!.scale)).toBe(1)
  await app.stop()
})

test('a computer without FFmpeg is told what to do, at the start', async () => {
  const programs = mkdtempSync(join(tmpdir(), 'zerquill-programs-'))
  onTestFinished(() => rmSync(programs, { recursive: true }))
  // Stands first in the PATH and so hides an installed FFmpeg. 127 is what a shell reports for a
  // command it cannot find.
  writeFileSync(join(programs, 'ffmpeg'), '#!/bin/sh\nexit 127\n', { mode: 0o755 })
  const app = await startApp({ env: { PATH: `${programs}:${process.env.PATH}` } })
  const dialog = await app.page.waitForFrame((frame) => frame.url().includes('dialog.html'))
  await dialog.waitForSelector('::-p-text(FFmpeg fehlt)')
  await app.stop()
})
