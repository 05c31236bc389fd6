/*
 * Holds the hand-typed records to each other, under the main server's name and under another.
 * Codes, ids and team ranks stand in several places and have to agree, and the two people
 * suggested for a first try must share a channel on which they can speak.
 */
import { expect, it } from 'vitest';
import { peopleToTry, practiceOrganisation } from './practiceOrganisation.ts';

it.each(['corvane.localhost', 'harbour.corvane.localhost'])('%s has records that fit together', (name) => {
  const { branches, channels, people } = practiceOrganisation(name);
  const codes = branches.map((branch) => branch.panelCode);
  const ids = people.map((person) => person.id);
  const handles = people.map((person) => person.handle);

  expect(new Set(ids).size).toBe(people.length);
  // newPerson doesn't look for namesakes as addPerson does, so two people with one first name
  // would fail here.
  expect(new Set(handles).size).toBe(people.length);
  expect(handles.filter((handle) => !/^[a-z]+$/.test(handle))).toEqual([]);
  expect(people.filter((person) => person.password && person.password.length < 10)).toEqual([]);
  expect(codes).toEqual(expect.arrayContaining([...people, ...channels].map((one) => one.panelCode)));
  expect(ids).toEqual(expect.arrayContaining(channels.flatMap((channel) => channel.members)));
  const teams = people.flatMap(({ team }) => team ?? []);
  // find gives the first entry of that name, so each later member's team rank is held against the
  // first one's.
  for (const { name, rank } of teams) expect(teams.find((team) => team.name === name)?.rank).toBe(rank);
  for (const { guestDoor } of branches) {
    if (guestDoor) expect(channels.map((channel) => channel.id)).toContain(guestDoor.channelId);
  }
});

it('names two people who can talk to each other', () => {
  const { people, channels } = practiceOrganisation();
  const ids = peopleToTry().map(({ signInAs }) => people.find((one) => one.handle === signInAs)?.id ?? 0);

  expect(ids).toHaveLength(2);
  expect(
    channels.some(
      ({ members, permissions }) => permissions.can_speak && ids.every((id) => members.includes(id)),
    ),
  ).toBe(true);
});
