export type PictureCodecWord = 'h264' | 'h265' | 'vp9' | 'av1' | 'prores' | 'dnxhd'

interface PictureCodec {
  value: PictureCodecWord
  label: string
  /** The kinds of file it is offered for, first the one that usually has it. */
  files: readonly string[]
  /** They can hold it too, though few players expect it there. */
  rarelyIn?: readonly string[]
  /** For further work: as good as it can be, whatever quality is asked for. */
  isLossless?: true
}

/** How people can have pictures packed. Of those that a file takes, the first is the usual one. */
export const PICTURE_CODECS: readonly PictureCodec[] = [
  { value: 'h264', label: 'H.264', files: ['.mp4', '.mov'] },
  { value: 'h265', label: 'H.265', files: ['.mp4', '.mov'] },
  { value: 'vp9', label: 'VP9', files: ['.webm'], rarelyIn: ['.mp4'] },
  { value: 'av1', label: 'AV1', files: ['.mp4', '.webm'] },
  { value: 'prores', label: 'ProRes 422 HQ', files: ['.mov'], isLossless: true },
  { value: 'dnxhd', label: 'DNxHR HQ', files: ['.mov'], isLossless: true },
]

/** All kinds of file that can hold a codec, first the one that usually has it. */
export function pictureContainers(codec: string | null): readonly string[] {
  const { files = [], rarelyIn = [] } = PICTURE_CODECS.find(({ value }) => value === codec) ?? {}
  return [...files, ...rarelyIn]
}
