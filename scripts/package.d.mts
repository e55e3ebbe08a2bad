/**
 * Types the packing steps: the folder that packApplication answers with is writeFeed's `app`.
 */
interface Packed {
  build: string
  folder: string
  version?: string
  feed?: string
}
export function packApplication(packed: Packed): string
export function writeFeed(written: { app: string; folder: string; version?: string }): Promise<string>
