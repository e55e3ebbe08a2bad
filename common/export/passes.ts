import type { RenderPass } from '@/common/project'

/** The colour behind all clips; in "normal" that of a surface that looks at the viewer. */
export const PASS_GROUNDS: Readonly<Record<RenderPass, string>> = {
  normal: '#8080ff',
  ao: '#ffffff',
  shadow: '#ffffff',
  depth: '#000000',
}
