/*
 * Checks the grouping of statements into topics, the map for each part, and the ids and parents of
 * the nodes.
 */
import type { MindMapNode } from '@/shared/records/ai'
import { expect, it } from 'vitest'
import { summarise } from './mind-map'

it('groups what was said by shared words, with a map for each part', () => {
  const { overallMindMap, mindMapList } = summarise('物理', [
    ['动量守恒的条件是，合外力为零。', '动量是质量和速度的乘积。'],
    ['能量不会消失。'],
  ])
  const outline = ({ name, children = [] }: MindMapNode): unknown[] => [name, ...children.map(outline)]
  // 动量 occurs in two statements and becomes their topic. The energy statement shares no word, so
  // it stands alone.
  expect(outline(overallMindMap!)).toEqual([
    '物理',
    ['动量', ['动量守恒的条件是', ['合外力为零']], ['动量是质量和速度的乘积']],
    ['能量不会消失'],
  ])
  expect(mindMapList!.map(({ name }) => name)).toEqual(['物理 1', '物理 2'])

  const all = (node: MindMapNode): MindMapNode[] => [node, ...(node.children ?? []).flatMap(all)]
  // Depth first in the order of creation, so index 3 holds the node with id 4.
  const nodes = [overallMindMap!, ...mindMapList!].flatMap(all)
  expect(new Set(nodes.map(({ id }) => id)).size).toBe(nodes.length)
  expect(nodes[3]).toMatchObject({ name: '合外力为零', level: 4, parent_ids: [1, 2, 3] })
})
