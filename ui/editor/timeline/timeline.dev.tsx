import { createEditorHistory } from '@/common/editing'
import { createEditorState, type EditorState, type TimelineClip, type TimelineTrack } from '@/common/project'
import { clip as plainClip } from '@/common/project/testing'
import { createStore } from '@/common/store'
import {
  EditorContext,
  type EditorContextValue,
  type EditorView,
  PlayheadClock,
  PlayheadContext,
  TimelineZoom,
} from '@/ui/editor/state'
import { Timeline } from './index'

const clip = (id: string, start: number, duration: number, extra: Partial<TimelineClip> = {}): TimelineClip =>
  plainClip(id, start, duration, { mediaId: `media-${id}`, originalDuration: duration, ...extra })

const track = (
  id: string,
  type: TimelineTrack['type'],
  clips: TimelineClip[],
  extra: Partial<TimelineTrack> = {},
): TimelineTrack => ({ id, name: id, type, clips, ...extra })

const smallProject = (): TimelineTrack[] => [
  track('Titel', 'text', [
    clip('Vorspann', 1, 3, {
      type: 'text',
      mediaId: null,
      keyframes: {
        opacity: [
          { id: 'k1', time: 0.5, value: 0 },
          { id: 'k2', time: 1, value: 100 },
        ],
      },
    }),
    clip('Stern', 5, 3, { type: 'shape', mediaId: null, props: { shape: { shapeType: 'star' } } }),
  ]),
  track('Video 2', 'video', [
    clip('Luftbild', 2, 4, { notes: 'Farben prüfen', labelColor: '#f59e0b', groupId: 'g' }),
    clip('Hafen', 10, 3, {
      originalDuration: 8,
      outPoint: 6,
      speed: { mode: 'standard', rate: 2 },
      parentClipId: 'Luftbild',
      markers: [{ id: 'm', time: 1, label: 'Möwe' }],
    }),
  ]),
  track('t1', 'video', [clip('A', 0, 4), clip('B', 4, 2), clip('C', 6, 4)], { name: 'Main Track' }),
  track('t2', 'audio', [], { name: 'Audio 1', isMainAudioTrack: true }),
  track('Musik', 'audio', [
    clip('Intro', 0, 5, {
      type: 'audio',
      crossfadeOut: { duration: 1, type: 'constantPower', linkedClipId: 'Thema' },
    }),
    clip('Thema', 5, 12, {
      type: 'audio',
      crossfadeIn: { duration: 1, type: 'constantPower', linkedClipId: 'Intro' },
      keyframes: {
        volume: [
          { id: 'v1', time: 2, value: 100 },
          { id: 'v2', time: 5, value: 40 },
        ],
      },
    }),
  ]),
]

const largeProject = (tracks: number, clips: number): TimelineTrack[] =>
  Array.from({ length: tracks }, (_, t) =>
    track(
      `Video ${t + 1}`,
      'video',
      Array.from({ length: clips / tracks }, (_, c) => clip(`c${t}-${c}`, c * 5 + (t % 4), 4)),
    ),
  )

function devEditor(): EditorContextValue {
  const query = new URLSearchParams(location.search)
  const size = Number(query.get('clips'))
  const tracks = size ? largeProject(20, size) : smallProject()
  const media = tracks.flatMap((row) =>
    row.clips
      .filter((item) => item.mediaId)
      .map((item) => ({
        id: item.mediaId!,
        name: `${item.title}.mp4`,
        type: item.type as 'video',
        duration: item.originalDuration,
        path: `/media/${item.title}.mp4`,
      })),
  )
  const state: EditorState = {
    ...createEditorState(),
    tracks,
    media,
    projectDuration: 30,
    markers: [{ id: 'm1', time: 7, label: 'Wechsel', category: 'todo' }],
    trackControls: { Musik: { automationLanes: [{ param: 'volume' }] } },
  }
  const history = createEditorHistory(state)
  const zoom = new TimelineZoom()
  const nothing = () => {}
  const editor = {
    ...history,
    playhead: new PlayheadClock({ duration: 30 }),
    zoom,
    view: createStore({ canUndo: false, canRedo: false, currentProjectPath: '/project' } as EditorView),
    setRightPanelTab: nothing,
    setInspectorRequest: nothing,
  } as unknown as EditorContextValue
  // For looking at the state from outside the page.
  Object.assign(globalThis, { timelineDev: { editor, history, zoom } })
  return editor
}

const editor = devEditor()

/** From the first line of this page's own code to the first frame with all clips in it. */
const began = performance.now()
requestAnimationFrame(function look() {
  if (!document.querySelector('[data-clip-id]')) return void requestAnimationFrame(look)
  requestAnimationFrame(() =>
    Object.assign(globalThis, { timelineBench: { firstDrawing: performance.now() - began } }),
  )
})

export default function TimelineDevPage() {
  return (
    <EditorContext value={editor}>
      <PlayheadContext value={editor.playhead}>
        <div className="flex h-full flex-col">
          <div className="h-40 shrink-0" />
          <div className="min-h-0 flex-1">
            <Timeline />
          </div>
        </div>
      </PlayheadContext>
    </EditorContext>
  )
}
