import { type EditorFeature, panel } from '@/ui/editor/features'

export const chatFeature: EditorFeature = {
  id: 'chat',
  panels: [
    panel({ key: 'ai', slot: 'side', load: async () => (await import('./ChatSidePanel')).ChatSidePanel }),
  ],
}
