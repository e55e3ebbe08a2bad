import { type AssetRecord, forgottenAssets, type TimelineFile } from '@/common/project'
import { desktop } from '@/host/bridge'

/** Removes the files of media that neither the project nor anything that could be undone still needs. */
export async function deleteForgotten(
  projectId: string | null | undefined,
  projectPath: string,
  assets: Record<string, AssetRecord>,
  timeline: Partial<TimelineFile>,
) {
  if (!projectId || forgottenAssets(assets, timeline).length === 0) return
  const { assetsForgottenByAll } = await import('@/making/chat/turns')
  for (const uuid of await assetsForgottenByAll(assets, { projectId, projectPath, timeline }))
    void desktop().assetAPI.remove(projectPath, uuid, true)
}
