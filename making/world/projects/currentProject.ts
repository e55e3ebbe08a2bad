import type { OpenProject } from '@/common/editing'
import { createStore } from '@/common/store'

/** The project that the editor shows, for those outside of its window; null on the home page. */
export const currentProject = createStore<OpenProject | null>(null)
