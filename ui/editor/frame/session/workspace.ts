import type { ProjectManifest } from '@/common/project'
import { featuresWith, type Workspace } from '@/ui/editor/features'

/** What shows a project instead of the film editor; none for films. */
export const workspaceOf = (project: ProjectManifest | null): Workspace | undefined =>
  project ? featuresWith('workspace').find(({ workspace }) => workspace.suits(project))?.workspace : undefined
