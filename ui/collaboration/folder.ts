/** Stands for the project's own folder, which has another path on each computer. */
const FOLDER = 'project-folder:'

const inText = (text: string) => JSON.stringify(text).slice(1, -1)

function exchange<Value>(value: Value, from: string, to: string): Value {
  const text = JSON.stringify(value)
    .replaceAll(inText(from), inText(to))
    // As it stands in the addresses of media.
    .replaceAll(encodeURIComponent(from), encodeURIComponent(to))
  return JSON.parse(text) as Value
}

/** Paths inside of the project as every computer can read them, and back. */
export const withoutFolder = <Value>(value: Value, folder: string) => exchange(value, folder, FOLDER)
export const inFolder = <Value>(value: Value, folder: string) => exchange(value, FOLDER, folder)
