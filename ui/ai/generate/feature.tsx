import { type EditorFeature, lazyPart, type MediaPanelTab } from '@/ui/editor/features'
import { openOrders } from './jobs/orders'

const Panel = lazyPart(async () => (await import('./panel/AiGenerationPanel')).AiGenerationPanel)

const showing = (toolId: string) => () => <Panel toolId={toolId} />

const tab = (id: string, label: string, icon: string): MediaPanelTab => ({
  id,
  label,
  icon,
  Content: showing(id),
  group: 'ai',
})

/** Tabs of the media panel that make new media from words. */
export const generateFeature: EditorFeature = {
  id: 'generate',
  mediaTabs: [
    tab('ki-video', 'KI-Video', 'movie'),
    tab('ki-bild', 'KI-Bild', 'image'),
    tab('thumbnail-tab', 'Thumbnails', 'photo_library'),
    tab('avatar-videos', 'Avatar-Videos', 'account_circle'),
    tab('ki-tts', 'Text-zu-Sprache', 'record_voice_over'),
    tab('ki-musik-tab', 'KI-Musik', 'music_note'),
  ],
  // What was ordered before the application was closed arrives now.
  follow() {
    if (openOrders().length > 0) void import('./jobs/run').then(({ resumeOrders }) => resumeOrders())
    return () => {}
  },
}
