import type { ClipProps, PropsPatch } from '@/common/project'

const hasChanged = (name: 'flipH' | 'flipV', patch: PropsPatch, { [name]: before }: ClipProps) =>
  name in patch && Boolean(patch[name]) !== Boolean(before)

/** A clip that fills a half of the frame stays in that half when it is mirrored. */
export function splitSide(props: ClipProps = {}, patch: PropsPatch): ClipProps {
  const { splitLayout, cropX = 0, cropY = 0, cropW = 100, cropH = 100 } = props
  if (!splitLayout || splitLayout === 'none' || 'splitLayout' in patch) return {}
  return {
    ...(hasChanged('flipH', patch, props) && { cropX: 100 - Number(cropX) - Number(cropW) }),
    ...(hasChanged('flipV', patch, props) && { cropY: 100 - Number(cropY) - Number(cropH) }),
  }
}
