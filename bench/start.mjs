// What a start costs, a second one that hands over to the first, and a small request over the bridge.
// Run: node bench/start.mjs
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

const LIMITS = { start: 5000, secondStart: 1000, request: 5 }
/**
 * Of an even number it takes the upper of the two middle values: index 125 of the 250 requests,
 * index 2 of the 5 starts.
 */
const median = (times) => times.toSorted((a, b) => a - b)[times.length >> 1]

const { startApp, close } = await buildApp()
const took = { start: [], secondStart: [], request: [] }
for (let round = 0; round < 5; round++) {
  let from = performance.now()
  const app = await startApp()
  took.start.push(performance.now() - from)

  from = performance.now()
  // Uses the user data of the app that is still running, so it must come before the stop.
  // spawnSync returns only when the second process has ended, so the whole hand-over is timed.
  spawnSync(process.execPath, [join(process.env.ZRQ_TEST_BUILD, 'host/main.js')], {
    env: { ...process.env, ZRQ_USER_DATA: app.userData, ZRQ_HEADLESS: '1' },
  })
  took.secondStart.push(performance.now() - from)

  // The loop and its clock run in the page, so the cost of evaluate itself isn't part of the
  // times.
  took.request.push(
    ...(await app.page.evaluate(async () => {
      const times = []
      for (let i = 0; i < 50; i++) {
        const start = performance.now()
        await desktopApi.fs.exists('/')
        times.push(performance.now() - start)
      }
      return times
    })),
  )
  await app.stop()
}
await close()

for (const [name, times] of Object.entries(took)) {
  const ms = median(times)
  console.log(`${name.padEnd(12)} ${ms.toFixed(1).padStart(8)} ms   (limit ${LIMITS[name]})`)
  if (ms > LIMITS[name]) process.exitCode = 1
}
