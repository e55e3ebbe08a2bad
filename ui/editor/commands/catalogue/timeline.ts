import { isCaption } from '@/common/captions'
import { allClips, keyframeAction } from '@/common/editing'
import { keyframeNear } from '@/common/editing/effects'
import { keyframeValueAt } from '@/common/keyframes'
import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import {
  clipEnd,
  clipPropertiesOf,
  type EditorState,
  hasPlace,
  initialClipProps,
  isOpenTrack,
  isSameTime,
  type TimelineClip,
} from '@/common/project'
import { PREVIEW_ZOOM_STEPS } from '@/common/view'
import type { CommandArgs, CommandDefinition, Plan } from '../context'
import {
  chosenAt,
  commandTime,
  frameRate,
  frameTime,
  hasKeyframes,
  keyframeTimes,
  lastBefore,
  nextAfter,
  projectDuration,
  seekAction,
} from '../targeting'
import { inCategory } from './inCategory'

const KEYFRAME_STEP = 0.01
const ZOOM_FACTOR = 1.2
const ZOOM_EPSILON = 0.000001

/** The properties that a keyframe at the playhead fixes, with the value of an untouched clip. */
const KEYFRAME_PROPERTIES = initialClipProps(clipPropertiesOf('opacity', 'place'))

const isMarked = (markers: readonly { time: number }[] | undefined, time: number) =>
  markers?.some((marker) => isSameTime(marker.time, time)) === true

function planMarker(state: EditorState, args: CommandArgs): Plan {
  const time = frameTime(state, args)
  const marked = chosenAt(state, (clip) => clip.start <= time && time <= clipEnd(clip))
  if (marked.length === 0)
    return isMarked(state.markers, time)
      ? null
      : {
          type: 'ADD_MARKER',
          payload: { time, label: '', color: DEFAULT_MARKER_COLOR, category: 'default', isChapter: false },
        }
  return marked
    .filter(({ clip }) => !isMarked(clip.markers, time - clip.start))
    .map(({ clip }) => ({
      type: 'ADD_CLIP_MARKER',
      payload: { clipId: clip.id, time: time - clip.start, label: '', color: DEFAULT_MARKER_COLOR },
    }))
}

/** A second one would lie over the first, and take its chapter's name in the film. */
function planChapter(state: EditorState, args: CommandArgs): Plan {
  const time = frameTime(state, args)
  const chapters = state.markers.filter(({ isChapter, category }) => isChapter || category === 'chapter')
  if (isMarked(chapters, time)) return null
  return { type: 'ADD_MARKER', payload: { time, label: '', category: 'chapter', isChapter: true } }
}

const takesFreePlace = () => 'Hier steht schon ein Marker.'

const markerTimes = (state: EditorState) =>
  state.markers
    .map(({ time }) => time)
    .filter(Number.isFinite)
    .sort((a, b) => a - b)

/** What the clip shows then: a keyframe in the middle of a movement keeps it as it is. */
function shownValue({ keyframes, props }: TimelineClip, property: string, time: number): number | undefined {
  const fixed = props?.[property] as number | undefined
  return keyframes?.[property]?.length ? keyframeValueAt(keyframes, property, time, fixed ?? 0) : fixed
}

const isSeenAt = (time: number) => (clip: TimelineClip) =>
  clip.start <= time && time <= clipEnd(clip) && hasPlace(clip)

const takesPicture = (state: EditorState, args: CommandArgs) =>
  allClips(state.tracks).some(isSeenAt(frameTime(state, args)))
    ? null
    : 'Setze die Abspielposition auf den Clip, der Keyframes bekommen soll.'

function planKeyframes(state: EditorState, args: CommandArgs): Plan {
  const time = frameTime(state, args)
  const isThere = isSeenAt(time)
  const chosen = chosenAt(state, isThere).map(({ clip }) => clip)
  const open = allClips(state.tracks.filter(isOpenTrack))
  // Subtitles lie over all of a film, and nobody means them without having chosen them, nor what is locked or hidden.
  // On a cut the later clip is seen.
  const rank = (clip: TimelineClip) =>
    4 * Number(isCaption(clip)) + 2 * Number(!open.includes(clip)) + Number(isSameTime(clipEnd(clip), time))
  const others = allClips(state.tracks)
    .filter(isThere)
    .toSorted((a, b) => rank(a) - rank(b))
  const clips = chosen.length > 0 ? chosen : others.slice(0, 1)
  const fps = frameRate(state)
  // One that stands there already may lie between two pictures, as after a change of speed.
  const isKeyed = ({ start, keyframes }: TimelineClip, property: string) =>
    keyframeNear(keyframes?.[property], commandTime(state, args) - start, fps) !== null
  const keyframes = clips.flatMap((clip) =>
    Object.entries(KEYFRAME_PROPERTIES)
      .filter(([property]) => !isKeyed(clip, property))
      .map(([property, usual]) => {
        const at = time - clip.start
        return keyframeAction(state, clip, property, at, shownValue(clip, property, at) ?? usual)
      }),
  )
  return [chosen.length === 0 && clips[0] && { type: 'SELECT_CLIP', payload: clips[0].id }, ...keyframes]
}

function visibleTimelineWidth(): number {
  const lane = document.querySelector<HTMLElement>('.track-drop-target')
  for (let element: HTMLElement | null = lane; element; element = element.parentElement)
    if (/^(auto|scroll)$/.test(getComputedStyle(element).overflowX) && element.clientWidth > 0)
      // The track headers stay beside the lanes.
      return element.clientWidth - lane!.offsetLeft
  return Math.max(320, (window.innerWidth || 1280) - 320)
}

/** How large a fitted picture stands in the window, in percent. */
function fittedZoom(): number {
  const picture = globalThis.document?.querySelector<HTMLElement>('[data-preview-container]')
  if (!picture?.offsetWidth) return 0
  return (picture.getBoundingClientRect().width / picture.offsetWidth) * devicePixelRatio * 100
}

const zoomNow = ({ previewZoom }: EditorState) =>
  typeof previewZoom === 'number' ? previewZoom : fittedZoom()

function planZoomIn(state: EditorState): Plan {
  const now = zoomNow(state)
  const next = PREVIEW_ZOOM_STEPS.find((zoom) => zoom > now + ZOOM_EPSILON)
  return next ? { type: 'SET_PREVIEW_ZOOM', payload: next } : null
}

function planZoomOut(state: EditorState): Plan {
  const now = zoomNow(state)
  const next = PREVIEW_ZOOM_STEPS.findLast((zoom) => zoom < now - ZOOM_EPSILON)
  return { type: 'SET_PREVIEW_ZOOM', payload: next ?? 'fit' }
}

const EDITING = inCategory('Timeline', [
  {
    id: 'timeline.addMarker',
    keys: 'M',
    label: 'Marker hinzufügen',
    plan: planMarker,
    takes: takesFreePlace,
  },
  {
    id: 'timeline.addChapterMarker',
    keys: 'Alt+M',
    label: 'Kapitelmarker hinzufügen',
    plan: planChapter,
    takes: takesFreePlace,
  },
  {
    id: 'timeline.nextMarker',
    keys: 'Shift+M',
    label: 'Nächster Marker',
    enabled: (state) => state.markers.length,
    plan: (state, args) => seekAction(nextAfter(markerTimes(state), commandTime(state, args))),
  },
  {
    id: 'timeline.prevMarker',
    keys: 'Ctrl+Shift+M',
    label: 'Vorheriger Marker',
    enabled: (state) => state.markers.length,
    plan: (state, args) => seekAction(lastBefore(markerTimes(state), commandTime(state, args))),
  },
  { id: 'timeline.toggleSnap', keys: 'S', label: 'Einrasten ein/aus', plan: () => ({ type: 'TOGGLE_SNAP' }) },
  {
    id: 'timeline.workAreaIn',
    keys: 'Alt+I',
    label: 'Arbeitsbereich-Anfang setzen',
    plan: (state, args) => ({ type: 'SET_WORK_AREA', payload: { workAreaIn: frameTime(state, args) } }),
  },
  {
    id: 'timeline.workAreaOut',
    keys: 'Alt+O',
    label: 'Arbeitsbereich-Ende setzen',
    plan: (state, args) => ({ type: 'SET_WORK_AREA', payload: { workAreaOut: frameTime(state, args) } }),
  },
  {
    id: 'timeline.nextKeyframe',
    keys: 'Ctrl+ArrowRight',
    label: 'Nächster Keyframe',
    enabled: hasKeyframes,
    plan: (state, args) =>
      seekAction(nextAfter(keyframeTimes(state), commandTime(state, args), KEYFRAME_STEP)),
  },
  {
    id: 'timeline.prevKeyframe',
    keys: 'Ctrl+ArrowLeft',
    label: 'Vorheriger Keyframe',
    enabled: hasKeyframes,
    plan: (state, args) =>
      seekAction(lastBefore(keyframeTimes(state), commandTime(state, args), KEYFRAME_STEP)),
  },
  {
    id: 'timeline.addKeyframe',
    keys: 'Ctrl+Alt+K',
    label: 'Keyframe an Abspielposition',
    step: 'Keyframe',
    plan: planKeyframes,
    takes: takesPicture,
  },
])

const LOOKING = inCategory('Ansicht', [
  {
    id: 'timeline.zoomIn',
    keys: 'Ctrl++',
    label: 'Timeline vergrößern',
    run: ({ ui }) => ui?.zoom?.zoomIn(ZOOM_FACTOR),
  },
  {
    id: 'timeline.zoomOut',
    keys: 'Ctrl+-',
    label: 'Timeline verkleinern',
    run: ({ ui }) => ui?.zoom?.zoomOut(ZOOM_FACTOR),
  },
  {
    id: 'timeline.fitToWindow',
    keys: 'Ctrl+0',
    label: 'Timeline an Fenster anpassen',
    run(context) {
      const duration = projectDuration(context)
      if (duration > 0) context.ui?.zoom?.zoomToFit(duration, visibleTimelineWidth())
    },
  },
  {
    id: 'timeline.search',
    keys: 'Ctrl+F',
    label: 'Timeline durchsuchen',
    run: () => window.dispatchEvent(new CustomEvent('zq:toggle-timeline-search')),
  },
  {
    id: 'timeline.findReplace',
    keys: 'Ctrl+H',
    label: 'Suchen & Ersetzen',
    needs: 'openFindReplace',
    run: ({ ui }) => ui?.openFindReplace?.(),
  },
  {
    id: 'view.programZoomFit',
    keys: 'Ctrl+Shift+0',
    label: 'Programmmonitor einpassen',
    plan: () => ({ type: 'SET_PREVIEW_ZOOM', payload: 'fit' }),
  },
  {
    id: 'view.programZoom100',
    keys: 'Ctrl+Shift+1',
    label: 'Programmmonitor 100 %',
    plan: () => ({ type: 'SET_PREVIEW_ZOOM', payload: { zoom: 100, pan: { x: 0, y: 0 } } }),
  },
  { id: 'view.programZoomIn', keys: 'Shift+PageUp', label: 'Programmmonitor vergrößern', plan: planZoomIn },
  {
    id: 'view.programZoomOut',
    keys: 'Shift+PageDown',
    label: 'Programmmonitor verkleinern',
    plan: planZoomOut,
  },
  {
    id: 'view.resetLayout',
    keys: 'Ctrl+Alt+0',
    label: 'Layout zurücksetzen',
    needs: 'resetLayout',
    run: ({ ui }) => ui?.resetLayout?.(),
  },
  {
    id: 'view.keyboardShortcuts',
    keys: 'F1',
    label: 'Tastenkürzel anzeigen',
    needs: 'openShortcuts',
    run: ({ ui }) => ui?.openShortcuts?.(),
  },
])

export const timelineCommands: CommandDefinition[] = [...EDITING, ...LOOKING]
