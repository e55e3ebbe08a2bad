import type { ProFile, ProRunTurn } from '@/making/runs'

export interface SourceUrls {
  reference: string | null
  targets: readonly (string | null)[]
}

/** The links that the videos came from, also where only the store of loaded links remembers them. */
export async function resolveSourceUrls({
  proRefFile,
  proTargetFiles,
  sourceUrls,
}: ProRunTurn): Promise<SourceUrls> {
  const linkOf = async (known: string | null | undefined, file: ProFile | null) => {
    if (known || !file) return known ?? null
    const answer = await globalThis.desktopApi?.link.urlForPath(file.path).catch(() => null)
    return answer?.success ? answer.url : null
  }
  return {
    reference: await linkOf(sourceUrls?.reference, proRefFile),
    targets: await Promise.all(proTargetFiles.map((file, index) => linkOf(sourceUrls?.targets[index], file))),
  }
}
