import type { EditorFeature } from '@/ui/editor/features'
import { SubtitleButton } from './SubtitleButton'

/** Captions from what is said on the timeline. */
export const subtitlesFeature: EditorFeature = { id: 'subtitles', TopBarItem: SubtitleButton }
