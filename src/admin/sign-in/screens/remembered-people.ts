import { isObject, isText, readJsonList } from '../../../values/json'
import type { LoginUser } from '../sign-in'

const KEY = 'people'

/**
 * Who could sign in when the names were last shown, drawn before the core has started. It decides
 * nothing: the core's answer takes its place.
 */
export function rememberedPeople(): LoginUser[] {
  return readJsonList(localStorage.getItem(KEY), KEY).flatMap((person) => {
    if (!isObject(person)) return []
    const { id, name, username } = person
    return isText(id) && isText(name) && isText(username) ? [{ id, name, username }] : []
  })
}

export function rememberPeople(people: LoginUser[]) {
  try {
    localStorage.setItem(KEY, JSON.stringify(people))
  } catch {
    forgetPeople() // The phone is full, and the next start waits for the core.
  }
}

export const forgetPeople = () => localStorage.removeItem(KEY)

/** Nothing moves under the thumb: who has left leaves a gap, and who is new comes last. */
export function inTheirPlaces(shown: LoginUser[], people: LoginUser[]) {
  const isIn = (list: LoginUser[], { id }: LoginUser) => list.some((person) => person.id === id)
  return [
    ...shown.map((person) => ({
      ...(people.find(({ id }) => id === person.id) ?? person),
      isGone: !isIn(people, person),
    })),
    ...people
      .filter((person) => !isIn(shown, person))
      .map((person) => ({ ...person, isGone: false })),
  ]
}
