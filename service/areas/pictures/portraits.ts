/*
 * Draws an avatar from a name and an id alone, so nothing is stored and the same pair gives the
 * same picture.
 */
import type { Person } from '../people/people'

/**
 * Chosen by remainder: id 10 with eight colours takes index 2, f5a623.
 */
const colours = ['5096f5', '36b37e', 'f5a623', 'e5604d', '8a6de9', '2fb5c7', 'd9679b', '6b7a90']

/**
 * "Emma Clarke" becomes "EC", while a name that does not start with a Latin capital keeps its
 * first character, as 林 for 林晓燕.
 */
const initials = (name: string): string =>
  /^[A-Z]/.test(name)
    ? name
        .split(' ')
        .map(part => part[0])
        .join('')
    : name.slice(0, 1)

/** An SVG avatar: the initials on a colour derived from the id. */
export const portrait = ({ id, name }: Pick<Person, 'id' | 'name'>): string =>
  '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="0 0 200 200">' +
  `<rect width="200" height="200" fill="#${colours[id % colours.length]}"/>` +
  '<text x="100" y="104" fill="#fff" font-family="sans-serif" font-size="84" text-anchor="middle" ' +
  `dominant-baseline="middle">${initials(name).replace(/[<&]/g, '?')}</text></svg>`
