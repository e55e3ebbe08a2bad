// What a command costs that changes a selection of 5,000 clips at once.
import { openSources } from './app.mjs'

const TRACKS = 10
const CLIPS = 5000
const LIMIT_MS = 250

const server = await openSources()
const { createEditorHistory } = await server.ssrLoadModule('/common/editing/index.ts')

/**
 * Starts every 4 s and lasts 3 s, which leaves a gap of 1 s after each clip for closing.
 */
const clip = (index, track) => ({
  id: `c${track}_${index}`,
  type: 'video',
  mediaId: 'm',
  title: `Clip ${index}`,
  start: index * 4,
  duration: 3,
  inPoint: 0,
  outPoint: 3,
  props: { opacity: 100 },
  keyframes: {},
})
const tracks = Array.from({ length: TRACKS }, (_, track) => ({
  id: track ? `v${track}` : 't1',
  name: track ? `Spur ${track}` : 'Main Track',
  type: track < 6 ? 'video' : 'audio',
  clips: Array.from({ length: CLIPS / TRACKS }, (_, index) => clip(index, track)),
}))
/**
 * Ties each clip of the second track, a video one, to the clip with the same index on track 7, an
 * audio one: 500 pairs that the commands have to take into account.
 */
const linkedPairs = tracks[1].clips.map(({ id }, index) => ({
  id1: id,
  id2: `c7_${index}`,
  videoClipId: id,
  audioClipId: `c7_${index}`,
}))
const clipIds = tracks.flatMap(({ clips }) => clips.map(({ id }) => id))

const history = createEditorHistory()
history.dispatch({ type: 'LOAD_PROJECT', payload: { tracks, linkedPairs } })

/**
 * The order matters, since each command works on the state that the one before left. Copy and
 * duplicate name no clips and rely on the selection, and paste needs the copy. The original clips
 * end at 499 * 4 + 3 = 1999 s, so pasting at 5000 s lands well behind them.
 */
const edits = {
  'select all': { type: 'SELECT_CLIPS', payload: clipIds },
  nudge: { type: 'NUDGE_CLIPS', payload: { clipIds, by: 1 / 30 } },
  copy: { type: 'COPY_CLIPS' },
  paste: { type: 'PASTE_CLIPS', payload: { pasteTime: 5000 } },
  duplicate: { type: 'DUPLICATE_CLIP' },
  'delete, gaps closed': { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds, forceRipple: true } },
}
console.log(`${CLIPS} clips on ${TRACKS} tracks`)
for (const [name, action] of Object.entries(edits)) {
  const start = performance.now()
  history.dispatch(action)
  const ms = performance.now() - start
  console.log(`${ms < LIMIT_MS ? 'ok  ' : 'SLOW'} ${name.padEnd(20)} ${ms.toFixed(1)} ms (limit ${LIMIT_MS})`)
}
await server.close()
