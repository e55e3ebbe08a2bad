/** A list for FFmpeg's concat demuxer; a stated length keeps pieces from moving the ones behind them. */
export const concatList = (
  pieces: { path: string; duration?: number }[],
  /** How each piece is opened. */
  options: Readonly<Record<string, string>> = {},
) =>
  pieces
    .flatMap(({ path, duration }) => [
      `file '${path.replaceAll("'", "'\\''")}'`,
      ...Object.entries(options).map(([name, value]) => `option ${name} ${value}`),
      ...(duration ? [`duration ${duration}`] : []),
    ])
    .join('\n')

export const readList = (path: string) => ['-f', 'concat', '-safe', '0', '-i', path]
