import { lazy } from 'react'
import type { EditorFeature, MediaPanelTab } from '@/ui/editor/features'
import { openOrders } from './jobs/orders'

const Panel = lazy(async () => ({ default: (await import('./panel/AiGenerationPanel')).AiGenerationPanel }))

const Video = () => <Panel toolId="ki-video" />
const Picture = () => <Panel toolId="ki-bild" />
const Thumbnails = () => <Panel toolId="thumbnail-tab" />
const Avatars = () => <Panel toolId="avatar-videos" />
const Speech = () => <Panel toolId="ki-tts" />
const Music = () => <Panel toolId="ki-musik-tab" />

const tab = (id: string, label: string, icon: string, Content: MediaPanelTab['Content']): MediaPanelTab => ({
  id,
  label,
  icon,
  Content,
  group: 'ai',
})

/** Tabs of the media panel that make new media from words. */
export const generateFeature: EditorFeature = {
  id: 'generate',
  mediaTabs: [
    tab('ki-video', 'KI-Video', 'movie', Video),
    tab('ki-bild', 'KI-Bild', 'image', Picture),
    tab('thumbnail-tab', 'Thumbnails', 'photo_library', Thumbnails),
    tab('avatar-videos', 'Avatar-Videos', 'account_circle', Avatars),
    tab('ki-tts', 'Text-zu-Sprache', 'record_voice_over', Speech),
    tab('ki-musik-tab', 'KI-Musik', 'music_note', Music),
  ],
  // What was ordered before the application was closed arrives now.
  follow() {
    if (openOrders().length > 0) void import('./jobs/run').then(({ resumeOrders }) => resumeOrders())
    return () => {}
  },
}
