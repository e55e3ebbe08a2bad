// Two dozen films as people have them, each made with the edits that the screens send.
import { findClip } from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import { base, crossfade, extract, fade, type Hand, layer, music } from './hand'
import { INTERVIEWS } from './interviews'

export { type Hand, handOf } from './hand'

/**
 * Each entry changes the given hand in place and returns nothing that is used. The order of the
 * entries matters to rules3.test.ts, which picks its films by index.
 */
const FILMS: Record<string, (hand: Hand) => void> = {
  // The base film without any change, which is also what the film of ten minutes starts from.
  plain() {},
  'sound taken out': (hand) => extract(hand, 'A', 'B', 'C', 'D'),
  'L-cut'(hand) {
    // Has to come before the drag, which addresses the extracted sound by its own id, B_audio.
    extract(hand, 'B')
    hand.drag('B_audio', 'trimEnd', 1)
  },
  'J-cut'(hand) {
    extract(hand, 'B', 'C')
    hand.drag('C_audio', 'move', 0, 1)
    hand.drag('C_audio', 'trimStart', -1)
  },
  transitions(hand) {
    // With the next line, B gets a transition on both sides.
    hand.do({ type: 'ADD_TRANSITION', payload: { clipAId: 'A', clipBId: 'B', transition: crossfade } })
    hand.do({ type: 'ADD_TRANSITION', payload: { clipAId: 'B', clipBId: 'C', transition: crossfade } })
  },
  'sound fades'(hand) {
    extract(hand, 'A', 'B', 'C')
    fade(hand, 'A_audio', 'B_audio', 'C_audio')
  },
  'sounds in their pictures fade': (hand) => fade(hand, 'A', 'B', 'C'),
  'titles and music'(hand) {
    layer(hand, 'Titel', 'text', 1, 2)
    layer(hand, 'Logo', 'video', 5, 6)
    music(hand)
  },
  'music below': (hand) => music(hand),
  'another sound behind its own'(hand) {
    extract(hand, 'B')
    // Found through B's extracted sound, so that the song lands on the very same track, from 8 to
    // 16 seconds.
    const track = findClip(hand.state().tracks, 'B_audio')!.track
    const song = hand.state().media.find(({ id }) => id === 'song')!
    hand.do({
      type: 'ADD_CLIP_TO_TRACK',
      payload: {
        trackId: track.id,
        clip: { ...clipOfMedium(song, 8), id: 'M', duration: 8, outPoint: 8, sourceOut: 8 },
      },
    })
  },
  'a picture laid over an interview'(hand) {
    extract(hand, 'B')
    // Marks one second of the source, 40 to 41, which then overwrites the film from second 5 on.
    // The range must be set before the overwrite uses it.
    hand.do(
      { type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'walk' } },
      { type: 'SET_SOURCE_IN', payload: { mediaId: 'walk', time: 40 } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId: 'walk', time: 41 } },
    )
    hand.do({ type: 'OVERWRITE_FROM_SOURCE', payload: { targetTime: 5 } })
    // Empties the source monitor again, so that the edit tested later does not start with this
    // source loaded.
    hand.do({ type: 'SET_SOURCE_MEDIA', payload: { mediaId: null } })
  },
  speeds(hand) {
    extract(hand, 'B', 'C')
    // A new speed changes how long a clip lasts, so each change is followed by a cleanup of
    // overlaps before the next one is made.
    hand.do(
      { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'B', speed: { mode: 'standard', rate: 2 } } },
      { type: 'CLEANUP_TRACK_OVERLAPS' },
    )
    // Half speed at the start, double speed at 0.6 of the way and normal speed at the end.
    const curve = {
      easing: 'smooth',
      points: [0.5, 2, 1].map((v, i) => ({ t: [0, 0.6, 1][i]!, v })),
    } as const
    hand.do(
      { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'C', speed: { mode: 'curve', curve } } } as never,
      { type: 'CLEANUP_TRACK_OVERLAPS' },
    )
  },
  'time remap'(hand) {
    extract(hand, 'B', 'C')
    // The value rises by 2 within the first second and by another 2 over the following three, so
    // the pace drops from 2 to two thirds at second 1.
    const keyframes = [0, 1, 4].map((time, i) => ({ time, value: [0, 2, 4][i]!, easing: 'linear' as const }))
    hand.do({ type: 'SET_TIME_REMAP', payload: { clipId: 'B', enabled: true, keyframes } })
  },
  'backwards and standing'(hand) {
    extract(hand, 'B', 'D')
    // The reversed copy comes with its own file and source range, here four seconds from 10 to 14.
    const copy = { reversedMediaPath: '/back.mp4', reversedSourceIn: 10, reversedSourceOut: 14 }
    hand.do({ type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'B', isReversed: true, ...copy } })
    hand.do({ type: 'FREEZE_FRAME', payload: { clipId: 'C', freezeTime: 10, duration: 2 } })
  },
  'a composition inside'(hand) {
    extract(hand, 'B', 'C')
    hand.do({
      type: 'PRECOMPOSE_CLIPS',
      payload: { clipIds: ['B', 'C'], name: 'Innen', compositionId: 'inner' },
    })
  },
  'a composition with a logo that reaches further'(hand) {
    layer(hand, 'Logo', 'video', 5, 5)
    hand.do({ type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['B', 'Logo'], name: 'Innen' } })
  },
  'groups and locks'(hand) {
    extract(hand, 'B', 'C')
    layer(hand, 'Titel', 'text', 5, 2)
    // Spans 16 seconds, so that the locked layer lies over everything the edits touch in that
    // stretch.
    layer(hand, 'Logo', 'video', 0, 16)
    hand.do({ type: 'GROUP_CLIPS', payload: { clipIds: ['B', 'Titel'] } })
    // The id is the one that layer gives its track, made of type and name; the layer has to exist
    // before it can be locked.
    hand.do({ type: 'UPDATE_TRACK', payload: { trackId: 'video-Logo', updates: { locked: true } } })
  },
  'a locked film below a logo and music'(hand) {
    layer(hand, 'Logo', 'video', 5, 6)
    music(hand)
    const trackId = hand.main().id
    hand.do({ type: 'UPDATE_TRACK', payload: { trackId, updates: { locked: true } } })
  },
  'a locked picture'(hand) {
    hand.do({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'C', props: { locked: true } } })
  },
  'a locked picture, its sound beside it'(hand) {
    extract(hand, 'A', 'B', 'C', 'D')
    hand.do({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'C', props: { locked: true } } })
  },
  'a locked picture over the film, its sound beside it'(hand) {
    const beach = hand.state().media.find(({ id }) => id === 'beach')!
    const range = { duration: 2, inPoint: 40, sourceIn: 40, outPoint: 42, sourceOut: 42 }
    // Replaces the usual logo with a piece of the beach film, seconds 40 to 42, so that it has a
    // sound to extract. The id comes last, because the spread clip brings one of its own.
    layer(hand, 'Logo', 'video', 5, 2, { ...clipOfMedium(beach, 5), ...range, id: 'Logo' })
    extract(hand, 'Logo')
    hand.do({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'Logo', props: { locked: true } } })
  },
  'sounds on a locked track'(hand) {
    extract(hand, 'A', 'B', 'C', 'D')
    // Any of the extracted sounds would do for a lookup of this kind; the lock then applies to the
    // whole track that holds B_audio.
    const trackId = findClip(hand.state().tracks, 'B_audio')!.track.id
    hand.do({ type: 'UPDATE_TRACK', payload: { trackId, updates: { locked: true } } })
  },
  'looks at 23.976'(hand) {
    extract(hand, 'B')
    // 48 whole frames after the start of C, about 2.002 seconds at this rate. Two plain seconds
    // would fall between frames.
    hand.do({
      type: 'SPLIT_CLIP',
      payload: { clipId: 'C', splitTime: hand.clip('C').start + 48 / hand.state().fps },
    })
    // C_b is the second half made by the split above, so the split must come first. Only that half
    // is scaled.
    hand.do({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'C_b', property: 'scale', value: 150 } } as never)
    // Builds the points for B's opacity, which climbs evenly from 20 to 100 over three seconds.
    const keyframe = (time: number, value: number) => ({ time, value, easing: 'linear' as const })
    hand.do({
      type: 'SET_KEYFRAMES',
      payload: { clipId: 'B', property: 'opacity', keyframes: [keyframe(0, 20), keyframe(3, 100)] },
    })
  },
  'captions and a look over the film'(hand) {
    extract(hand, 'B')
    // Half a second for each word: the first from 0 to 0.5, the second from 0.5 to 1.
    const words = ['Guten', 'Tag'].map((text, i) => ({ text, start: i * 0.5, end: i * 0.5 + 0.5 }))
    layer(hand, 'Titel', 'text', 5, 2, { isCaption: true, captionData: { words } })
    layer(hand, 'Logo', 'video', 2, 12, { type: 'effect', mediaId: null, effectId: 'film-grain' })
  },
  'titles with Sync Lock, ripple edits on'(hand) {
    extract(hand, 'B', 'C')
    layer(hand, 'Titel', 'text', 9, 2)
    hand.do({ type: 'UPDATE_TRACK', payload: { trackId: 'text-Titel', updates: { syncLock: true } } })
    hand.history.dispatch({ type: 'TOGGLE_RIPPLE' })
  },
  'names, captions, a voice, a group and a drawn mix'(hand) {
    extract(hand, 'B')
    // Makes the sound reach one second past its picture.
    hand.drag('B_audio', 'trimEnd', 1)
    layer(hand, 'Titel', 'text', 5, 2)
    layer(hand, 'Wort', 'text', 9, 2, { isCaption: true })
    layer(hand, 'Logo', 'video', 13, 2)
    hand.do({ type: 'GROUP_CLIPS', payload: { clipIds: ['D', 'Logo'] } })
    // The volume falls from 100 to 40 between seconds 8 and 9, stays there until 11 and is back at
    // 100 at 12.
    const points = [100, 40, 40, 100].map((value, i) => ({ time: [8, 9, 11, 12][i]!, value }))
    const trackId = hand.state().tracks.find((track) => track.isMainAudioTrack)!.id
    for (const { time, value } of points)
      hand.do({
        type: 'ADD_AUTOMATION_KEYFRAME',
        payload: { trackId, param: 'volume', time, value },
      } as never)
  },
  'films laid at markers'(hand) {
    // Each video is cut to 3.98 seconds, a little less than the 4 seconds between markers. That is
    // about 95.4 frames at 23.976, so the clips end off the frame grid and leave a tiny gap before
    // the next marker.
    const mediaItems = hand
      .state()
      .media.flatMap((item) => (item.type === 'video' ? { ...item, duration: 3.98 } : []))
    // The markers must exist before the batch is laid, since they decide where the clips go.
    for (const time of [16, 20, 24]) hand.do({ type: 'ADD_MARKER', payload: { time, label: '' } })
    hand.do({
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: mediaItems.slice(0, 3), placement: 'atMarkers' },
    })
  },
  'a multicam cut inside'(hand) {
    const clipIds = ['C', 'D']
    const offsets = clipIds.map((clipId) => ({ clipId, offset: 0 }))
    hand.do({ type: 'CREATE_MULTICAM_SEQUENCE', payload: { name: 'Kameras', clipIds, offsets } })
    // The sequence just created is the last in the list; its id is needed both to open it and to
    // lay it into the film.
    const sequence = hand.state().compositions.at(-1)!
    // The cut at second 2 is made while the sequence is open, and the sequence is closed again
    // before the main film is changed. Then C and D are deleted, and the sequence takes their
    // place as one clip.
    hand.history.dispatch({ type: 'OPEN_PRECOMP', payload: { compositionId: sequence.id } })
    hand.history.dispatch({ type: 'START_MULTICAM_RECORDING' })
    hand.do({ type: 'RECORD_MULTICAM_CUT', payload: { splitTime: 2, newMediaId: 'walk', trackId: null } })
    hand.history.dispatch({ type: 'CLOSE_PRECOMP' })
    const trackId = hand.main().id
    hand.do(
      { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds } },
      { type: 'ADD_PRECOMP_CLIP', payload: { trackId, compositionId: sequence.id, start: 8 } },
    )
  },
  ...INTERVIEWS,
  'upright at 29.97'(hand) {
    extract(hand, 'A', 'B', 'C', 'D')
    // Comes after the extraction, so this transition joins two pictures whose sounds are clips of
    // their own.
    hand.do({ type: 'ADD_TRANSITION', payload: { clipAId: 'B', clipBId: 'C', transition: crossfade } })
    hand.do({ type: 'SET_CANVAS_SETTINGS', payload: { aspectRatio: '9:16' } } as never)
  },
}

/** Of the film and of its media, where they aren't 25 pictures a second. */
const RATES: Record<string, [fps: number, mediaFps: number]> = {
  'looks at 23.976': [24000 / 1001, 25],
  'films laid at markers': [24000 / 1001, 25],
  'upright at 29.97': [30000 / 1001, 30],
}

/**
 * Holds functions, not finished films: the base is made and edited anew at each call, so a test
 * that changes its film does not pass the change on to the next one.
 */
export const TIMELINES: Record<string, () => Hand> = Object.fromEntries(
  Object.entries(FILMS).map(([name, edit]) => [
    name,
    () => {
      // Films without an entry in RATES run at 25 fps, and so do their media.
      const [fps, mediaFps] = RATES[name] ?? [25, 25]
      const hand = base(fps, mediaFps)
      edit(hand)
      return hand
    },
  ]),
)

/** Gives an edit what it works with: the playhead, a marked range, a source in the monitor, something to paste. */
export function prepare({ history, do: send, state }: Hand, edit: string, time: number) {
  // Moves the time onto the frame grid: 5.03 at 25 fps becomes frame 126, which is 5.04. The
  // snapped value is returned, so the caller can go on with the same moment.
  const at = Math.round(time * state().fps) / state().fps
  history.dispatch({ type: 'SET_PLAYHEAD_POSITION', payload: at })
  // Two seconds of another source, for any edit with one of these words in its name.
  if (/insert|overwrite/.test(edit))
    send(
      { type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'walk' } },
      { type: 'SET_SOURCE_IN', payload: { mediaId: 'walk', time: 30 } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId: 'walk', time: 32 } },
    )
  // A name must end in "extract" to match, while "lift" may stand anywhere. The range is 25 frames
  // long at any rate, so both of its ends lie on whole frames.
  if (/lift|extract$/.test(edit))
    send(
      { type: 'SET_TIMELINE_IN', payload: { time: at } },
      { type: 'SET_TIMELINE_OUT', payload: { time: at + 25 / state().fps } },
    )
  // Pasting needs something copied first, so whatever is chosen at this point is copied.
  if (edit === 'edit.paste') history.dispatch({ type: 'COPY_CLIPS' })
  return at
}
