/*
 * Turns five editor settings into the part of a project payload that new projects begin with.
 * Snapping and audio scrubbing are on unless the setting is exactly false; the other three need
 * exactly true.
 */
import type { loadProjectPayload } from '@/common/project'
import { editorSettings } from '@/ui/settings'

export const wishedForNewProjects = (): Partial<ReturnType<typeof loadProjectPayload>> => ({
  snapping: editorSettings.get('timeline.snapToClips') !== false,
  loopPlayback: editorSettings.get('playback.loopPlayback') === true,
  editorExtensions: {
    showSafeMargins: editorSettings.get('preview.showSafeZones') === true,
    gridVisible: editorSettings.get('preview.showGrid') === true,
    audioScrubEnabled: editorSettings.get('playback.audioScrubbing') !== false,
  },
})
