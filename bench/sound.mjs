// The sound of a film of an hour: how long it takes against one FFmpeg filter graph, how much memory a page needs
// for it, and how far a click at its end has moved. Run: node bench/sound.mjs [seconds]
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

const SECONDS = Number(process.argv[2]) || 3600
const MOST_MEGABYTES = 1024
const RATE = 48_000

const { startApp, folder, close } = await buildApp()
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 2 ** 31 })

function sound(name, source) {
  const path = join(folder, name)
  ffmpeg('-f', 'lavfi', '-i', source, '-t', `${SECONDS}`, '-c:a', 'aac', '-b:a', '160k', path)
  return path
}
const clicks = sound('clicks.m4a', `aevalsrc='if(lt(mod(t,1),0.002),0.8,0)':s=${RATE}`)
const noise = sound('noise.m4a', `anoisesrc=r=${RATE}:a=0.05`)

const media = [clicks, noise].map((path, i) => ({
  ...{ id: `m${i}`, name: `m${i}`, type: 'audio', duration: SECONDS },
  ...{ path, url: `local-media://${encodeURIComponent(path)}` },
}))
const row = (id, clips) => ({ id, name: id, type: 'audio', clips })
const compressed = { effects: { compressor: { enabled: true } }, fadeIn: 0.5 }
const tracks = [
  row('clicks', [{ id: 'clicks', type: 'audio', mediaId: 'm0', start: 0, duration: SECONDS }]),
  row('music', [
    {
      ...{ id: 'music', type: 'audio', mediaId: 'm1', start: 0, duration: SECONDS },
      keyframes: { volume: [0, SECONDS].map((time) => ({ time, value: time ? 40 : 10 })) },
    },
  ]),
  row(
    'voices',
    Array.from({ length: SECONDS / 6 }, (_, i) => ({
      ...{ id: `voice${i}`, type: 'audio', mediaId: 'm1', start: i * 6, inPoint: i * 6, duration: 5 },
      audio: { ...compressed, volume: 20 },
    })),
  ),
]
// One picture a second: this is about the sound.
const canvas = { width: 320, height: 180, fps: 1 }
const payload = {
  ...{ version: 2, tracks, media, unresolvedMedia: [], startSec: 0, endSec: SECONDS, durationSec: SECONDS },
  canvasSettings: { ...canvas, aspectRatio: '16:9', backgroundColor: '#000000' },
  editorState: { canvasWidth: 320, canvasHeight: 180, fps: 1, proxyMode: 'full', duration: SECONDS },
}

/** Megabytes of the largest page that draws or mixes for this host. */
function largestPage(hostPid) {
  const sizes = readdirSync('/proc').map((entry) => {
    try {
      const command = readFileSync(`/proc/${entry}/cmdline`, 'utf8')
      if (!command.includes(`zq-render-${hostPid}-`) || !command.includes('--type=renderer')) return 0
      return Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${entry}/status`, 'utf8'))?.[1] ?? 0) / 1024
    } catch {
      return 0
    }
  })
  return Math.max(...sizes)
}

/** Seconds by which the clicks of a film are off, at most. */
function worstClick(path) {
  const bytes = ffmpeg('-i', path, '-ac', '1', '-ar', `${RATE}`, '-f', 's16le', '-')
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2)
  let worst = 0
  for (let second = 1; second < SECONDS; second++) {
    const from = Math.round((second - 0.25) * RATE)
    const near = samples.subarray(from, from + RATE / 2)
    const hit = near.findIndex((sample) => sample > 13_000)
    if (hit < 0) throw new Error(`no click at ${second} s`)
    worst = Math.max(worst, Math.abs((from + hit) / RATE - second))
  }
  return worst
}

const app = await startApp({ verbose: Boolean(process.env.VERBOSE) })

try {
  const outputPath = join(folder, 'film.mp4')
  let most = 0
  const watch = setInterval(() => {
    most = Math.max(most, largestPage(app.host.pid))
  }, 250)
  let started = performance.now()
  await app.page.evaluate(
    (request) => {
      globalThis.film = desktopApi.exportAPI.wysiwyg(request)
    },
    { jobId: 'bench', payload, outputPath, ...canvas },
  )
  // Asked again and again: one question may not stay open for so long.
  let result
  while (!result) {
    const wait = () =>
      Promise.race([globalThis.film, new Promise((resolve) => setTimeout(resolve, 10_000, null))])
    result = await app.page.evaluate(wait)
  }
  clearInterval(watch)
  if (!result.success || result.audioMissing || result.audioSkipped.length)
    throw new Error(JSON.stringify(result))
  const editor = (performance.now() - started) / 1000

  started = performance.now()
  const graph = '[1:a]acompressor[b];[0:a][1:a][b]amix=inputs=3:normalize=0[out]'
  ffmpeg(
    ...['-i', clicks, '-i', noise, '-filter_complex', graph, '-map', '[out]', '-c:a', 'aac', '-b:a', '192k'],
    join(folder, 'graph.m4a'),
  )
  const peer = (performance.now() - started) / 1000
  console.log(`${SECONDS} s of film: editor ${editor.toFixed(1)} s, filter graph ${peer.toFixed(1)} s`)
  console.log(`largest page ${most.toFixed(0)} MB, limit ${MOST_MEGABYTES} MB`)
  console.log(`clicks at most ${(worstClick(outputPath) * 1000).toFixed(2)} ms off`)
} finally {
  await app.stop()
  await close()
}
