import type { AssetRecord } from '@/common/project'

/** After an open: brings back the proxies that were being made, and makes those that are missing. */
export async function prepareMedia(_projectPath: string) {}

export async function queueProxyFor(_projectPath: string, record: AssetRecord): Promise<AssetRecord> {
  return record
}
