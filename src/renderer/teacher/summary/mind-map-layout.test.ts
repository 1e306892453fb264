/*
 * Checks the placement of a small tree by numbers that can be worked out by hand: the text measure
 * is 10 per character, and a name has as many characters as the last digit of its id. `layOut`
 * folds the ids it gets and adds `at`, which finds a placed node by its numeric id.
 */
import type { MindMapNode } from '@/shared/records/ai'
import { expect, it } from 'vitest'
import { getTreeGraphData } from './mind-map-layout'

const node = (id: number, level: number, children: MindMapNode[] = []): MindMapNode => ({
  id,
  name: 'x'.repeat(id % 10),
  level,
  children,
})
const root = node(1, 1, [
  node(11, 2, [node(12, 3, [node(13, 4)]), node(14, 3)]),
  { ...node(21, 2, [node(22, 3)]), children_cnt: 12 },
  node(31, 2),
])
const layOut = (...folded: string[]) => {
  const { nodes, ...map } = getTreeGraphData(root, new Set(folded), text => text.length * 10)
  return { ...map, nodes, at: (id: number) => nodes.find(one => one.id === String(id))! }
}

it('grows to both sides of the root without overlaps', () => {
  const { nodes, links, at } = layOut()
  // The branches have 2, 1 and 1 leaves, so 11 takes the right side with its four nodes, and 21
  // and 31 go left.
  expect(nodes.map(({ side }) => side)).toEqual(['', ...Array(4).fill('right'), ...Array(3).fill('left')])
  expect(links).toHaveLength(7)
  expect(at(11).x).toBe(at(1).x + at(1).width + 50)
  expect(at(21).x + at(21).width).toBe(-50)
  expect([at(1).height, at(11).height]).toEqual([38, 36])
  expect(at(13).style).toBe(at(12).style)
  for (const one of nodes)
    for (const other of nodes.filter(({ id }) => id > one.id)) {
      const areBeside = one.x + one.width <= other.x || other.x + other.width <= one.x
      // Nodes that share a column must keep 46 between their middles: a height of 36 plus the gap
      // of 10.
      expect(areBeside || Math.abs(one.y - other.y) >= 46, `${one.id} ${other.id}`).toBe(true)
    }
})

it('leaves out what is folded, and keeps each branch on its side', () => {
  const { nodes, at, bounds } = layOut('11', '12', '21')
  expect(nodes.map(({ id }) => id)).toEqual(['1', '11', '21', '31'])
  expect([at(11).side, at(11).count, at(21).side, at(21).count]).toEqual(['right', 2, 'left', 12])
  // The badges are part of the map.
  expect(bounds.x).toBe(Math.min(at(21).x - 25, at(31).x))
  expect(layOut('12').nodes.map(({ id }) => id)).not.toContain('13')
})
