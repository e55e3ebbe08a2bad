const NVENC_PRESETS: Record<string, string> = { slow: 'p7', medium: 'p5', ultrafast: 'p1' }

/** How each family of hardware encoders is told speed and quality. */
const FAMILIES: Record<string, (quality: { crf: number; preset: string }) => string[]> = {
  nvenc: ({ crf, preset }) => ['-rc', 'vbr', '-cq', `${crf}`, '-preset', NVENC_PRESETS[preset] ?? 'p4'],
  qsv: ({ crf, preset }) => ['-global_quality', `${crf}`, '-preset', preset === 'slow' ? 'veryslow' : preset],
  amf: ({ crf }) => ['-quality', 'balanced', '-rc', 'vbr_latency', '-qp_i', `${crf}`, '-qp_p', `${crf}`],
  videotoolbox: ({ crf }) => ['-q:v', `${Math.round(crf * 2.5)}`],
  vaapi: ({ crf }) => ['-qp', `${crf}`],
}

/** Output options that give an encoder its speed and quality; `-c:v` is the caller's. */
export function buildCodecOutputOptions(codec: string, preset = 'medium', crf = 23): string[] {
  const family = FAMILIES[codec.split('_')[1] ?? '']
  return [
    ...(family ? family({ crf, preset }) : ['-preset', preset, '-crf', `${crf}`]),
    ...['-pix_fmt', 'yuv420p'],
    // Some players refuse HEVC under its other name.
    ...(/hevc|265/.test(codec) ? ['-tag:v', 'hvc1'] : []),
  ]
}
