// Everything that edits a film: the editor's own commands, and what menus, panels and the mouse send beside them.
import type { EditorAction } from '@/common/editing'
import { clipEnd, findClip, type SpeedSettings, type TimelineClip } from '@/common/project'
import { DEFAULT_SPEED } from '@/common/speed'
import { BUILT_IN_COMMANDS, runCommand } from '@/ui/editor/commands'
import type { DragMode } from '../gestures/press'
import type { Hand } from './timelines'

/** What the film may look like afterwards. */
export type Effect =
  /** Seen and heard as before. */
  | 'same'
  /** The chosen clips look, sound or run otherwise; nobody else does. */
  | 'chosen'
  /** Clips come, go or move. */
  | 'cut'

/**
 * What an edit promises about its result. Rules read these marks to decide whether they apply, so
 * a mark too many silently turns checks off.
 */
export interface Edit {
  /**
   * The title, group and mix rules look at 'cut' alone.
   */
  effect: Effect
  /** Leaves a hole on purpose. */
  gap?: true
  /** Lies over what was there, or takes some of it, on purpose. */
  covers?: true
  /** Means all tracks, not only those of the chosen clips. */
  takesAll?: true
  /** Takes links away on purpose. */
  unlinks?: true
  /** False where it can't be done now, as a grey entry. */
  run(hand: Hand, time: number): unknown
}

/** Words that a command showed. */
export const told: string[] = []

/**
 * Gives a pair of name and edit for Object.fromEntries. The marks in `more` are spread last and
 * win over what stands before them.
 */
const command = (id: string, effect: Effect, more: Partial<Edit> = {}): [string, Edit] => [
  id,
  {
    effect,
    run: ({ history }, time) => {
      // Stands in for the screen: an error that would be shown is collected, so a test can read it
      // without any window.
      const ui = { toastError: (text: string) => void told.push(text) }
      return runCommand(
        id,
        {
          ...history,
          getState: history.getState,
          dispatch: history.dispatch,
          apply: history.apply,
          ui,
        },
        { time },
      )
    },
    ...more,
  },
]

/**
 * Full ids, compared exactly. What is in no list and fits no pattern below counts as 'cut', so a
 * newly added command is checked as one that moves clips until it is named here.
 */
const SAME = new Set(
  'timeline.split timeline.splitAll clip.group clip.ungroup clip.merge clip.link edit.copy edit.selectAll edit.deselectAll'.split(
    ' ',
  ),
)
/**
 * Independent of the list below: timeline.lift is in both, as it leaves a hole and takes from what
 * was there.
 */
const GAP = new Set('edit.cut edit.delete timeline.lift'.split(' '))
const COVERS = new Set(
  'timeline.overwrite edit.paste timeline.extendEdit clip.nudgeLeft clip.nudgeRight clip.nudgeLeft5 clip.nudgeRight5 timeline.lift timeline.extract timeline.rippleTrimPrev timeline.rippleTrimNext timeline.trimEnd timeline.trimStart'.split(
    ' ',
  ),
)
/**
 * Asked before the patterns. Otherwise timeline.addKeyframe would match the one for Keyframe at
 * the end and be held to changing nothing.
 */
const CHOSEN = new Set('clip.addTransition clip.addCrossfade timeline.addKeyframe'.split(' '))
/** They choose, mark, show or ask, and never touch a film: one rule holds for all of them. */
const effectOf = (id: string): Effect =>
  CHOSEN.has(id)
    ? 'chosen'
    : SAME.has(id) ||
        /^(playback|tool|view|file|source)\./.test(id) ||
        /Marker|Snap|workArea|Keyframe$|select|matchFrame|trimMode|zoom/i.test(id)
      ? 'same'
      : 'cut'

/**
 * Names read like 'mouse: move 1 s, -1 rows', with the rows left out when 0. The beginning 'mouse'
 * is what tells the checks that the playhead doesn't matter. A drag counts as covering unless
 * `more` says otherwise.
 */
const drag = (mode: DragMode, seconds: number, rows = 0, more: Partial<Edit> = {}): [string, Edit] => [
  `mouse: ${mode} ${seconds} s${rows ? `, ${rows} rows` : ''}`,
  {
    effect: 'cut',
    covers: true,
    run(hand) {
      const id = hand.state().selectedClipId
      const found = id && findClip(hand.state().tracks, id)
      // A locked track refuses the drag before it begins, and so does an empty selection.
      if (!found || found.track.locked) return false
      hand.drag(id, mode, seconds, rows)
    },
    ...more,
  },
]

/**
 * For entries that act on the one selected clip. The plan only names the actions; a falsy answer
 * means that the entry doesn't fit this clip, and nothing is sent.
 */
const ofClip = (
  name: string,
  effect: Effect,
  plan: (clip: TimelineClip, hand: Hand, time: number) => EditorAction[] | false | null | undefined,
  more: Partial<Edit> = {},
): [string, Edit] => [
  name,
  {
    effect,
    run(hand, time) {
      const clip = findClip(hand.state().tracks, hand.state().selectedClipId ?? '')?.clip
      const actions = clip && plan(clip, hand, time)
      if (!actions) return false
      // Several actions go through one apply call; a single one is dispatched directly.
      if (actions.length === 1) hand.history.dispatch(actions[0]!)
      else hand.do(...actions)
    },
    ...more,
  },
]

/**
 * Later spreads win: defaults first, then what the clip has, then what is asked for. A clip at
 * rate 2 that is given rate 1 keeps its other settings. The overlaps of its track are cleaned up
 * second, once the new speed is set.
 */
export const atSpeed = (hand: Hand, clip: TimelineClip, speed: Partial<SpeedSettings>): EditorAction[] => [
  {
    type: 'UPDATE_CLIP_SPEED',
    payload: { clipId: clip.id, speed: { ...DEFAULT_SPEED, ...clip.speed, ...speed } },
  },
  { type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId: findClip(hand.state().tracks, clip.id)?.track.id } },
]

export const remapped = (clip: TimelineClip, enabled: boolean): EditorAction[] => {
  const drawn = clip.timeRemap?.keyframes ?? []
  // A straight line on which each moment shows itself: for a clip of 4 s the points are 0 to 0 and
  // 4 to 4. Switching this on alone should therefore not change the picture.
  const plain = [0, clip.duration].map((time) => ({ time, value: time, easing: 'linear' as const }))
  return [
    {
      type: 'SET_TIME_REMAP',
      payload: { clipId: clip.id, enabled, keyframes: drawn.length > 1 ? drawn : plain },
    },
  ]
}

export const backwards = (clip: TimelineClip): EditorAction[] => {
  const from = clip.inPoint ?? 0
  const copy = {
    reversedMediaPath: '/back.mp4',
    reversedSourceIn: from,
    reversedSourceOut: clip.outPoint ?? from + clip.duration,
  }
  return [
    {
      type: 'UPDATE_CLIP_REVERSED',
      payload: { clipId: clip.id, isReversed: !clip.isReversed, ...(!clip.isReversed && copy) },
    },
  ]
}

/**
 * The keys are more than labels: exceptions match their beginnings, the opposites look edits up by
 * them, and the checks tell by them which edits ignore the playhead. Commands without a plan, and
 * those of the source scope, are left out.
 */
export const EDITS: Record<string, Edit> = Object.fromEntries([
  ...BUILT_IN_COMMANDS.filter(({ plan, scope }) => plan && scope !== 'source').map(({ id }) =>
    command(id, effectOf(id), {
      ...(GAP.has(id) && { gap: true }),
      ...(COVERS.has(id) && { covers: true }),
      ...(/lift|extract$/.test(id) && { takesAll: true }),
      ...(id === 'clip.link' && { unlinks: true }),
    }),
  ),
  drag('trimStart', 1),
  drag('trimStart', -1),
  drag('trimEnd', 1),
  drag('trimEnd', -1),
  drag('rippleTrimStart', 1),
  drag('rippleTrimEnd', -1),
  drag('rollLeft', 0.4),
  drag('rollRight', -0.4),
  drag('slip', 1),
  drag('slide', 0.4),
  drag('rateStretch_end', 1),
  drag('move', 5),
  drag('move', -5),
  drag('move', 1, -1, { gap: true }),
  ofClip(
    'menu: Extract Audio',
    'same',
    ({ id, type }) => type === 'video' && [{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: id } }],
  ),
  ofClip('menu: Duplicate', 'cut', ({ id }) => [{ type: 'DUPLICATE_CLIP', payload: { clipId: id } }]),
  ofClip('menu: Pre-compose', 'same', (_, hand) => [
    { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: hand.state().selectedClipIds, name: 'Neu' } },
  ]),
  ofClip(
    'menu: Flatten Composition',
    'same',
    ({ id, type }) => type === 'precomp' && [{ type: 'FLATTEN_COMPOSITION', payload: { clipId: id } }],
  ),
  ofClip('menu: Lock', 'same', ({ id }) => [
    { type: 'UPDATE_CLIP_PROPS', payload: { clipId: id, props: { locked: true } } },
  ]),
  ofClip(
    'speed: 2x',
    'chosen',
    (clip, hand) =>
      clip.type !== 'text' && clip.type !== 'image' && atSpeed(hand, clip, { mode: 'standard', rate: 2 }),
  ),
  ofClip(
    'speed: 0.5x',
    'chosen',
    (clip, hand) =>
      clip.type !== 'text' && clip.type !== 'image' && atSpeed(hand, clip, { mode: 'standard', rate: 0.5 }),
  ),
  ofClip(
    'speed: Time-Remap',
    'chosen',
    (clip) => clip.type === 'video' && remapped(clip, !clip.timeRemap?.enabled),
  ),
  ofClip('speed: Rückwärts', 'chosen', (clip) => clip.type === 'video' && backwards(clip)),
  [
    'gap menu: close the first hole',
    {
      effect: 'cut',
      run({ main, history }) {
        const { id: trackId, clips } = main()
        // Needs the clips in time order, as main() gives them. The last clip has no neighbour and
        // is passed over.
        const before = clips.find((clip, i) => clips[i + 1] && clips[i + 1]!.start - clipEnd(clip) > 0.1)
        if (!before) return false
        history.dispatch({
          type: 'CLOSE_GAP',
          payload: { trackId, time: clipEnd(before) + 0.05 },
        })
      },
    },
  ] as [string, Edit],
])
