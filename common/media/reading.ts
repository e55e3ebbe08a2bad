/** Where a film is written as somebody says that it was meant: another name each time, so that no page shows an old one. */
export const readingPath = (source: string, extension: string) =>
  `${source.replace(/\.[^./\\]+$/, '')}_as${Date.now().toString(36)}${extension}`

/** Whether a file was written so; the film itself lies beside it. */
export const isReading = (path: string) => /_as[\da-z]{8,}\.(mp4|webm)$/.test(path)
