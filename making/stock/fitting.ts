import { canvasOf } from '@/common/project'
import { currentProject } from '@/making/world/projects'

interface SizedFile {
  width?: number | null
  height?: number | null
}

/** Of the sizes in which a service has a film, the smallest that fills the project, else the largest. */
export function fittingFile<File extends SizedFile>(files: readonly (File | undefined)[]): File | undefined {
  const { width, height } = canvasOf(currentProject.get()?.state() ?? {})
  const sized = files
    .flatMap((file) => (file?.width && file.height ? [{ file, width: file.width, height: file.height }] : []))
    .toSorted((a, b) => a.width * a.height - b.width * b.height)
  const filling = sized.find((one) => one.width >= width && one.height >= height)
  return (filling ?? sized.at(-1))?.file
}
