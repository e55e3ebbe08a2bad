import { takesEffects } from '@/common/editing/effects'
import type { CommandId } from '@/common/menu'
import { clipIs, clipTypesThatAre, showsMedium, type TimelineClip } from '@/common/project'
import { type ToolHand, takeUp, trackWith, withClipInSight } from '@/ui/editor/commands'

type NameOf<Id> = Id extends `viewer.${infer Name}` ? Name : never

interface ViewerTool {
  id: NameOf<CommandId>
  label: string
  icon: string
  takes(clip: TimelineClip): boolean
  start(editor: ToolHand, clip: TimelineClip): void
}

/** What can be pinned to something that moves. */
export const FOLLOWERS = clipTypesThatAre('follower')
const follows = (clip: TimelineClip) => clipIs(clip, 'follower')
export const runsAlongPath = ({ props }: TimelineClip) =>
  Boolean((props?.textPath as { pathData?: string } | undefined)?.pathData)

/** What is done to a clip on the picture itself; each is an entry of the clip's menu and a command. */
export const VIEWER_TOOLS: readonly ViewerTool[] = [
  {
    id: 'follow',
    label: 'Bewegung im Film folgen…',
    icon: 'my_location',
    takes: follows,
    start: trackWith,
  },
  {
    id: 'pin',
    label: 'Auf eine Fläche im Film heften…',
    icon: 'view_in_ar',
    takes: follows,
    start: (editor, clip) =>
      withClipInSight(editor, clip, { type: 'SET_PLANAR_TRACKING_ACTIVE', payload: true }),
  },
  {
    id: 'sketch',
    label: 'Bewegung zeichnen…',
    icon: 'gesture',
    takes: (clip) => takesEffects(clip),
    start: (editor, clip) => withClipInSight(editor, clip, { type: 'SET_MOTION_SKETCH_MODE', payload: true }),
  },
  {
    id: 'textPath',
    label: 'Pfad des Textes verformen',
    icon: 'polyline',
    takes: runsAlongPath,
    start: (editor, clip) => withClipInSight(editor, clip, { type: 'SET_TEXT_PATH_EDITING', payload: true }),
  },
  {
    id: 'puppet',
    label: 'Mit Nadeln verformen',
    icon: 'push_pin',
    takes: showsMedium,
    start: (editor, clip) => takeUp(editor, clip, 'puppet'),
  },
  {
    id: 'liquify',
    label: 'Mit dem Pinsel verformen',
    icon: 'swipe',
    takes: (clip) => takesEffects(clip),
    start: (editor, clip) => takeUp(editor, clip, 'liquify'),
  },
  {
    id: 'paint',
    label: 'Auf das Bild malen',
    icon: 'brush',
    takes: showsMedium,
    start: (editor, clip) => takeUp(editor, clip, 'paint'),
  },
  {
    id: 'fill',
    label: 'Etwas aus dem Bild entfernen…',
    icon: 'ink_eraser',
    takes: ({ type, isReversed }) => type === 'video' && !isReversed,
    start: (editor, clip) => takeUp(editor, clip, 'fill'),
  },
  {
    id: 'roto',
    label: 'Mit dem Pinsel ausschneiden',
    icon: 'gesture_select',
    takes: ({ type }) => type === 'video',
    start: (editor, clip) => takeUp(editor, clip, 'roto'),
  },
  {
    id: 'writeOn',
    label: 'Strich, der sich schreibt',
    icon: 'draw',
    takes: (clip) => takesEffects(clip),
    start: (editor, clip) => takeUp(editor, clip, 'writeOn'),
  },
]
