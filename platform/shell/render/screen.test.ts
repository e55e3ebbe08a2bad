import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Dialogs } from '../dialogs'
import type { ShellOptions } from '../types'
import { startRenderScreen } from './screen'

const left = () =>
  ['/dev/shm', tmpdir()]
    .flatMap((folder) => readdirSync(folder))
    .filter((name) => name.startsWith(`zq-render-${process.pid}-`))

test.runIf(process.platform === 'linux')(
  'a screen that does not start leaves nothing in memory',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'zq-screen-'))
    writeFileSync(join(folder, 'Xvfb'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    vi.stubEnv('ZRQ_RENDER_SCREENS', '1')
    const surroundings = {
      options: {} as ShellOptions,
      origin: { port: 0, secret: '' },
      dialogs: {} as Dialogs,
    }
    const size = { width: 640, height: 360, transparent: false }
    const screen = startRenderScreen(surroundings, size, new AbortController().signal)
    await expect(screen).rejects.toThrow('Xvfb ended with 1')
    expect(left()).toEqual([])
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  },
)
