/*
 * Describes the basic panels and two dialogs of the editor as one feature, which features.ts
 * registers with the others. The components are named through loaders, so this module doesn't
 * import them when it is evaluated itself. Only the preview gets its props through a hook, which
 * joins the project's state with the playhead.
 */
import { pick } from '@/common/basics'
import { shallowEqual } from '@/common/store'
import { type EditorFeature, panel } from '@/ui/editor/features'
import { useEditorSelector, usePlayheadContext, usePlayheadStatus, usePlayheadTime } from '@/ui/editor/state'

function usePreviewProps() {
  const { getClockAnchor, seek, play, pause } = usePlayheadContext()
  const currentTime = usePlayheadTime()
  const playing = usePlayheadStatus((clock) => clock.playing)
  const playbackRate = usePlayheadStatus((clock) => clock.playbackRate)
  // The selector builds a new object at each run. Comparing field by field keeps equal values from
  // counting as a change.
  const state = useEditorSelector(
    (state) => ({
      ...pick(state, ['tracks', 'media', 'fps', 'canvasSettings', 'effectsPreview']),
      externalSelectedClipId: state.selectedClipId,
    }),
    shallowEqual,
  )
  return {
    ...state,
    currentTime,
    playing,
    playbackRate,
    getClockAnchor,
    onSeek: seek,
    onPlay: play,
    onPause: pause,
  }
}

export const editorPanels: EditorFeature = {
  id: 'editor',
  panels: [
    panel({
      key: 'media',
      slot: 'media',
      load: async () => (await import('@/ui/editor/media')).MediaInputPanel,
    }),
    panel({
      key: 'preview',
      slot: 'program',
      // The loader picks the component out of the module, since the import alone yields all its
      // exports.
      load: async () => (await import('@/ui/editor/preview')).PreviewPanel,
      useProps: usePreviewProps,
    }),
    panel({
      key: 'timeline',
      slot: 'timeline',
      load: async () => (await import('@/ui/editor/timeline')).Timeline,
    }),
    panel({
      key: 'inspector',
      slot: 'side',
      label: 'Eigenschaften',
      icon: 'sliders',
      minWidth: 280,
      place: 1,
      load: async () => (await import('@/ui/editor/inspector')).InspectorPanel,
    }),
  ],
  dialogs: {
    SmartBinDialog: async () => (await import('@/ui/editor/media')).SmartBinDialog,
    Settings: async () => (await import('@/ui/home')).EditorSettingsDialog,
  },
}
