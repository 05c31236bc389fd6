/*
 * Decides whose positions somebody gets to see, from two sides: the asker's rights open or close
 * each list, and each person's own permission takes them out of all lists.
 */
import { rightsOf } from '../account/signInAnswer.ts';
import { colleaguesOf } from '../chat/Conversation.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import { onTheChannel } from '../people/directory.ts';

/** Whose positions somebody may see, the own one among them. A list that they may not see is empty. */
export function peopleInSight(organisation: Organisation, asker: Person, channelId: unknown) {
  const may = rightsOf(organisation, asker).app_permissions;
  const scopes = {
    channel: may.location_see_channel,
    team: may.location_see_team,
    branch: may.location_see_branch,
  };
  // Sharing is on unless it is explicitly false, and this holds for the asker's own position too.
  const sharing = (people: Person[]) =>
    people.filter(({ permissions }) => permissions.location_share !== false);
  const colleagues = sharing(colleaguesOf(organisation, asker));
  // Teams are matched by name. An asker without a team gets undefined there, which matches nobody.
  return {
    scopes,
    channel: scopes.channel ? sharing(onTheChannel(organisation, asker, channelId)) : [],
    team: scopes.team ? colleagues.filter(({ team }) => team !== null && team.name === asker.team?.name) : [],
    branch: scopes.branch ? colleagues : [],
  };
}
