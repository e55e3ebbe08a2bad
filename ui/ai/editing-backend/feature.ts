import { lazy } from 'react'
import type { EditorFeature } from '@/ui/editor/features'

/** Knows recipes and the backend, which most projects never need. */
const DuzRenderBar = lazy(async () => ({ default: (await import('./DuzRenderBar')).DuzRenderBar }))

export const editingBackendFeature: EditorFeature = {
  id: 'editing-backend',
  banner: { Content: DuzRenderBar, isShown: (manifest) => Boolean(manifest.duz_origin?.duz_project_id) },
}
