/*
 * Feeds a second screen with what the open project shows. It asks over the channel whether a
 * screen is there, and a 'here' starts a feed: the state and the playhead go out at once, then
 * again as they change. State changes are gathered into one message per animation frame, while the
 * playhead is told anew when it stops matching the last message. Sounds are read on this side when
 * the screen asks for them.
 */
import { Lru, pick } from '@/common/basics'
import { type EditorState, FILM_FIELDS } from '@/common/project'
import { soundSpans } from '@/common/timeline'
import { fileNow } from '@/host/bridge'
import { readSpans } from '@/ui/editor/preview'
import type { EditorContextValue } from '@/ui/editor/state'
import { type FromScreen, openChannel, type PlayheadAt, preciseNow, type ToScreen } from './channel'
import { isInStep, timeOf } from './follow'

/**
 * A playhead that runs in step is still told again once the last message is older than this many
 * milliseconds.
 */
const SAID_AGAIN_MS = 500
/** The screen asks after every edit, and few change what is heard. */
const MOST_SOUNDS_KEPT = 4

/** What the picture needs. The first window alone is heard, so sounds stay here. */
function shownState(state: EditorState): Partial<EditorState> {
  const film = Object.fromEntries(FILM_FIELDS.map((field) => [field, state[field]]))
  return {
    ...film,
    tracks: state.tracks.filter(({ type }) => type !== 'audio'),
    media: state.media.map(({ file: _, ...item }) => ({ ...item, hasAudio: false })),
    ...pick(state, ['canvasSettings', 'canvasWidth', 'canvasHeight', 'projectDuration', 'fps']),
  }
}

/** Tells a second screen what the open project shows, while there is one. */
export function followWithSecondScreen({ getState, subscribe, playhead }: EditorContextValue): () => void {
  let stop: (() => void) | null = null
  const sounds = new Lru<Promise<Float32Array>>(MOST_SOUNDS_KEPT)
  const channel = openChannel<ToScreen, FromScreen>((message) => {
    if (message.kind === 'sound?') return void tellSound(message)
    // The running feed ends first, so a second 'here' replaces its listeners instead of doubling
    // them.
    stop?.()
    stop = message.kind === 'here' ? start() : null
  })

  /** The second screen has no way to the host, and no sounds. */
  async function tellSound({ request, from, seconds }: Extract<FromScreen, { kind: 'sound?' }>) {
    const state = getState()
    const mediaById = new Map(state.media.map((item) => [item.id, item]))
    const spans = soundSpans({ ...state, mediaById }, from, from + seconds)
    // The key includes what fileNow says of each path, so a different answer for the same spans
    // makes a new entry.
    const samples = await sounds
      .get(JSON.stringify([spans, spans.map(({ filePath }) => fileNow(filePath))]), () => readSpans(spans))
      .catch((error) => {
        // A failed promise would otherwise stay under its key and fail again; the empty array
        // below still answers the request.
        sounds.clear()
        console.warn('[SecondScreen] The sound could not be read:', error)
        return new Float32Array(0)
      })
    channel.send({ kind: 'sound', request, samples })
  }

  function start() {
    let sent: EditorState | null = null
    let request = 0
    const sendState = () => {
      request = 0
      const state = getState()
      // Compared by identity, so an edit has to bring a new state object to be sent.
      if (state === sent) return
      sent = state
      channel.send({ kind: 'state', state: shownState(state) })
    }
    let told: PlayheadAt
    const sendPlayhead = () => {
      const { playing, playbackRate: rate } = playhead
      told = { time: timeOf(playhead), playing, rate, at: preciseNow() }
      channel.send({ kind: 'playhead', playhead: told })
    }
    // The first playhead message must precede the listeners, since the time listener reads told.
    sendState()
    sendPlayhead()
    const ends = [
      // Several changes of one moment are one new picture.
      subscribe(() => {
        // A frame already asked for keeps its id, and sendState sets it back to 0.
        request ||= requestAnimationFrame(sendState)
      }),
      playhead.subscribeStatus(sendPlayhead),
      playhead.subscribeTime(() => {
        const runsThere = playhead.playing && playhead.playbackRate > 0 && isInStep(playhead, told)
        if (!runsThere || preciseNow() - told.at > SAID_AGAIN_MS) sendPlayhead()
      }),
    ]
    return () => {
      cancelAnimationFrame(request)
      for (const end of ends) end()
    }
  }

  channel.send({ kind: 'anybody?' })
  return () => {
    stop?.()
    channel.send({ kind: 'closed' })
    channel.close()
  }
}
