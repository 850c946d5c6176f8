export const templateTranslations = `
{value0} chats
{value0} members
{value0} selected
{value0} unread
{value0} ms
{value0}: {value1}
{value0}, {value1} chats, {value2}
{value0}, {value1} unread{value2}{value3}{value4}
Contacts · {value0} loaded
Current private name: {value0}.
Fill server address {value0}
History bridging took {value0}.
Members: {value0}{value1}
Original: {value0}
Original: {value0} · 
Remove recent server {value0}
Reply to {value0}
Send {value0} GIF
Uploading and processing image {value0}%
`;
