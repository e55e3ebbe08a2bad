/** A name that every file system takes. */
export const folderName = (text: string): string =>
  text
    .replace(/[<>:"/\\|?*]+/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
