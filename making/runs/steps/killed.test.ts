import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'

const root = process.cwd()
const built = mkdtempSync(join(tmpdir(), 'killed-run-'))
afterAll(() => rmSync(built, { recursive: true }))

/** Once for all, as each run is a process of its own. */
beforeAll(() =>
  build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': root } },
    build: {
      ssr: join(root, 'tests/fixtures/killedRun.ts'),
      outDir: built,
      rolldownOptions: { output: { entryFileNames: 'run.mjs' } },
    },
  }),
)

function start(folder: string, hangsIn = '') {
  const child = spawn(process.execPath, [join(built, 'run.mjs')], {
    env: { ...process.env, RUN_FOLDER: folder, HANGS_IN: hangsIn },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  return { kill: () => child.kill('SIGKILL'), ended: new Promise((resolve) => child.on('exit', resolve)) }
}

const STEPS = ['script', 'voices', 'clips', 'film']

test.each(STEPS)('killed at "%s", a run does that step again, and none before it', async (killedAt) => {
  const folder = mkdtempSync(join(built, 'run-'))
  const log = () => {
    try {
      return readFileSync(join(folder, 'log'), 'utf8').trim().split('\n')
    } catch {
      return []
    }
  }
  const first = start(folder, killedAt)
  await expect.poll(log).toContain(`begin ${killedAt}`)
  first.kill()
  await first.ended
  await start(folder).ended
  const at = STEPS.indexOf(killedAt)
  const begun = [...STEPS.slice(0, at + 1), ...STEPS.slice(at)].map((id) => `begin ${id}`)
  expect(log()).toEqual(['ask 5', ...begun, `end ${STEPS.join(' ')}`])
})
