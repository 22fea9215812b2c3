import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, normalize, relative, sep } from 'node:path'

// The topics of a floor stand on each other in one order: who changes one of them has to look only at
// those above it. An import that closes a circle belongs into a file further down, or its file up.
const floors = ['admin', 'billing', 'backoffice', 'directory', 'pos', 'sync', 'kos'].map((name) =>
  join('src', name),
)
const circles = floors.map(circleIn).filter(Boolean)
for (const imports of circles) {
  console.error(`These topics need each other in a circle:\n  ${imports.join('\n  ')}\n`)
}
process.exitCode = circles.length > 0 ? 1 : 0

/** undefined: there is none. Otherwise an import for each step round it. */
function circleIn(floor) {
  const needs = importsBetweenTopics(floor)
  const done = new Set()
  const walk = (topic, path) => {
    const start = path.findIndex((step) => step.from === topic)
    if (start >= 0) return path.slice(start).map(({ text }) => text)
    if (done.has(topic)) return undefined
    for (const [to, text] of needs.get(topic) ?? []) {
      const circle = walk(to, [...path, { from: topic, text }])
      if (circle) return circle
    }
    done.add(topic)
  }
  for (const topic of needs.keys()) {
    const circle = walk(topic, [])
    if (circle) return circle
  }
}

function importsBetweenTopics(floor) {
  const topicOf = (file) => {
    const [topic, ...rest] = relative(floor, file).split(sep)
    return topic === '..' || rest.length === 0 ? undefined : topic
  }
  const needs = new Map()
  for (const name of readdirSync(floor, { recursive: true })) {
    const file = join(floor, name)
    const topic = topicOf(file)
    if (!topic || !/(?<!\.test)\.tsx?$/.test(name)) continue
    for (const [, target] of readFileSync(file, 'utf8').matchAll(
      /(?:from|import\()\s*'(\.[^']+)'/g,
    )) {
      const imported = normalize(join(dirname(file), target))
      const other = topicOf(imported)
      if (!other || other === topic) continue
      const ofTopic = needs.get(topic) ?? new Map()
      ofTopic.set(other, `${file} needs ${imported}`)
      needs.set(topic, ofTopic)
    }
  }
  return needs
}
