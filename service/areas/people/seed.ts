/*
 * Creates the teachers and students that the rest of the sample data builds on. Teachers get their
 * own phone, address and note, while students rely on the defaults of `addPerson`. Other seeds
 * find these people by name, so renaming one here means changing those seeds as well.
 */
import type { World } from '../../core/world'
import { addPerson, Occupation, type Person } from './people'

/**
 * Each piece but the last ends in a space, which keeps the names on either side of the join apart.
 * The English names contain spaces and are split at commas instead.
 */
const chineseStudents =
  '王梓涵 李沐阳 张雨桐 刘子墨 陈思远 杨若曦 赵一诺 黄俊熙 周语嫣 吴昊天 徐欣怡 孙浩宇 胡诗涵 朱宇轩 高梦琪 林嘉懿 ' +
  '何雨泽 郭婉清 马天佑 罗芷若 梁景行 宋知夏 郑明轩 谢安然 韩子谦 唐可欣 冯乐天 于佳宁 董承志 萧沐晴 程书瑶 曹文博 ' +
  '袁静姝 邓奕辰 许清越 傅以宁 沈星河 曾晓彤 彭修远 吕思齐 苏念真 卢俊杰 蒋月华 蔡明哲 贾雅雯 丁一鸣 魏子衿 薛映雪 ' +
  '叶知秋 阎立行 余舒窈 潘启明 杜若兰 戴嘉树 夏初晴 钟离昧 汪若水 田园园 任逍遥 姜紫萱 范仲谦 方思锐 石磊 姚望舒'
const englishStudents =
  'Oliver Hughes,Amelia Wright,Noah Bennett,Isla Morgan,Ethan Brooks,Sofia Rossi,Lucas Meyer,Hannah Schmidt,' +
  'Mateo Garcia,Chloe Dubois,Liam Murphy,Aisha Rahman,Daniel Kim,Yuki Tanaka,Priya Nair,Jonas Lindberg'

const studentNames = [...chineseStudents.split(' '), ...englishStudents.split(',')]

export function seedPeople(world: World): void {
  // The school number takes the last four digits of the phone, so 13800000001 gives T0001.
  const addTeacher = (name: string, phone: string, email: string, note: string, rest: Partial<Person> = {}) =>
    addPerson(world, name, {
      occupation: Occupation.TEACHER,
      schoolNumber: `T${phone.slice(-4)}`,
      phone,
      email,
      note,
      ...rest,
    })

  addTeacher('林晓燕', '13800000001', 'lin@yunling.test', 'a running lesson and a full week')
  addTeacher('陈志远', '13800000002', 'chen@yunling.test', 'a clone classroom and lessons of older clients')
  addTeacher('Emma Clarke', '13800000003', 'emma@yunling.test', 'teaches in English', { language: 'en' })
  addTeacher('周启航', '13800000004', 'zhou@yunling.test', 'an empty account')
  addTeacher('许文静', '13800000005', 'xu@yunling.test', 'has to verify her school identity first', {
    bound: false,
  })
  addTeacher('赵敏', '13800000006', 'zhao@yunling.test', "assists in 陈志远's lessons, attends Emma Clarke's")
  // Default student numbers count the people already present. In a world that began empty, six
  // teachers come first and the first student gets 20241006.
  for (const name of studentNames) addPerson(world, name)
}

/** A seeded person, for the seeds of other areas and for tests. */
export function personNamed(world: World, name: string): Person {
  // If two people share a name, the one added first is found.
  const person = [...world.people.values()].find(one => one.name === name)
  // Throwing makes a seed that runs too early, or misspells a name, fail at once.
  if (!person) throw new Error(`Nobody is named ${name}`)
  return person
}
