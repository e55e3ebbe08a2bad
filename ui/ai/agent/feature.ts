/*
 * Offers the assistant as a side panel whose code is imported only on loading.
 */
import { type EditorFeature, panel } from '@/ui/editor/features'

export const assistantFeature: EditorFeature = {
  id: 'assistant',
  panels: [
    panel({
      key: 'ai',
      slot: 'side',
      load: async () => (await import('./panel/AssistantPanel')).AssistantPanel,
    }),
  ],
}
