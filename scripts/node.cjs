// Runs before anything else, also in a Node that is too old for the rest: only what every version reads.
var OLDEST = { 20: 19, 22: 12 }
var parts = process.versions.node.split('.')
var major = Number(parts[0])
var minor = Number(parts[1])
var isNew = major > 22 || (OLDEST[major] !== undefined && minor >= OLDEST[major])

if (!isNew) {
  console.error(
    'Zerquill braucht Node 20.19, 22.12 oder neuer; hier läuft ' +
      process.versions.node +
      '. Installiere eine neuere Version von https://nodejs.org und starte noch einmal.',
  )
  process.exit(1)
}
