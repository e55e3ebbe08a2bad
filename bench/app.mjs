// What benchmarks start with: the sources as modules, and the application built from them.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createServer } from 'vite'
import { buildAll } from '../scripts/build.mjs'

const root = resolve(import.meta.dirname, '..')

export const openSources = () =>
  createServer({
    root,
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': root } },
    server: { middlewareMode: true, ws: false, watch: null },
    appType: 'custom',
  })

/** `close` removes the build and the benchmark's own folder. */
export async function buildApp({ devPages = true } = {}) {
  process.env.NODE_ENV = 'production'
  // Inside of the checkout, where the host finds its packages.
  const build = join(root, '.cache', `bench-${process.pid}`)
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-bench-'))
  await buildAll(build, { devPages })
  process.env.ZRQ_TEST_BUILD = build
  const server = await openSources()
  const { startApp } = await server.ssrLoadModule('/tests/app.ts')
  const close = async () => {
    await server.close()
    for (const path of [build, folder]) rmSync(path, { recursive: true, force: true, maxRetries: 5 })
  }
  return { startApp, folder, close }
}
