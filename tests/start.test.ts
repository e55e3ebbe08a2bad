import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from './app'

test('the window opens, reaches the host and leaves nothing behind', async () => {
  const app = await startApp()
  const info = await app.page.evaluate(() => desktopApi!.system.getInfo())
  expect(info.userDataPath).toBe(app.userData)
  await app.stop()
})

test('a computer without FFmpeg is told what to do, at the start', async () => {
  const programs = mkdtempSync(join(tmpdir(), 'zerquill-programs-'))
  onTestFinished(() => rmSync(programs, { recursive: true }))
  writeFileSync(join(programs, 'ffmpeg'), '#!/bin/sh\nexit 127\n', { mode: 0o755 })
  const app = await startApp({ env: { PATH: `${programs}:${process.env.PATH}` } })
  const dialog = await app.page.waitForFrame((frame) => frame.url().includes('dialog.html'))
  await dialog.waitForSelector('::-p-text(FFmpeg fehlt)')
  await app.stop()
})
