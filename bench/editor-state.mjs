import { openSources } from './app.mjs'

const CLIPS = 5000
const STEPS = 500
const LIMITS = { edit: 5, undo: 16, memory: 300 }

const server = await openSources()
const { createEditorHistory } = await server.ssrLoadModule('/common/editing/index.ts')

const clip = (i) => ({
  id: `c${i}`,
  type: 'video',
  mediaId: `m${i % 50}`,
  title: `Clip ${i}`,
  start: Math.floor(i / 10) * 4,
  duration: 4,
  inPoint: 0,
  outPoint: 4,
  props: { opacity: 100, scale: 100, volume: 100, posX: 0, posY: 0 },
  keyframes: { opacity: [0, 1, 2].map((time) => ({ time, value: 50 })) },
})
const tracks = Array.from({ length: 10 }, (_, t) => ({
  id: `t${t + 1}`,
  name: `Track ${t + 1}`,
  type: 'video',
  clips: Array.from({ length: CLIPS / 10 }, (_, i) => clip(i * 10 + t)),
}))

const history = createEditorHistory()
history.dispatch({ type: 'LOAD_PROJECT', payload: { tracks } })
history.clearHistory()

const edits = [
  (i) => ({ type: 'UPDATE_CLIP_PROPS_BATCH', payload: { clipId: `c${i}`, props: { opacity: i % 100 } } }),
  (i) => ({ type: 'SPLIT_CLIP', payload: { clipId: `c${i}`, splitTime: Math.floor(i / 10) * 4 + 2 } }),
  (i) => ({ type: 'DELETE_CLIP', payload: { clipId: `c${i}`, forceRipple: true } }),
  (i) => ({
    type: 'MOVE_CLIP_BETWEEN_TRACKS',
    payload: { clipId: `c${i}`, targetTrackId: 't5', newStart: 9999 + i },
  }),
]

const measure = (run) => {
  const start = performance.now()
  run()
  return performance.now() - start
}
const percentile = (times, share) => times.toSorted((a, b) => a - b)[Math.floor((times.length - 1) * share)]

globalThis.gc?.()
const before = process.memoryUsage().heapUsed
const editTimes = Array.from({ length: STEPS }, (_, i) =>
  measure(() => history.dispatch(edits[i % 4](i * 7 + 1))),
)
globalThis.gc?.()
const memory = (process.memoryUsage().heapUsed - before) / 1024 ** 2
const undoTimes = Array.from({ length: STEPS - 1 }, () => measure(() => history.undo()))

const rows = [
  ['one edit, median', percentile(editTimes.slice(20), 0.5), LIMITS.edit, 'ms'],
  ['one edit, 99 of 100', percentile(editTimes.slice(20), 0.99), LIMITS.edit, 'ms'],
  ['one undo, 99 of 100', percentile(undoTimes, 0.99), LIMITS.undo, 'ms'],
  [`${STEPS} steps`, memory, LIMITS.memory, 'MB'],
]
console.log(`${CLIPS} clips on 10 tracks`)
for (const [name, value, limit, unit] of rows)
  console.log(
    `${value < limit ? 'ok  ' : 'SLOW'} ${name.padEnd(20)} ${value.toFixed(2)} ${unit} (limit ${limit})`,
  )

await server.close()
