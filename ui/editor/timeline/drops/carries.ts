/** The browser lists a drag's types in lower case. */
export const carries = (data: DataTransfer, type: string) =>
  [...data.types].some((listed) => listed.toLowerCase() === type.toLowerCase())

/** Files of the desktop, and not a medium of the project. */
export const carriesFiles = (data: DataTransfer) => carries(data, 'Files') && !carries(data, 'mediaId')
