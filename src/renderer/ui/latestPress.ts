let latestPressAt = 0;
for (const press of ["keydown", "pointerdown"]) {
	const remember = ({ timeStamp }: Event) => {
		latestPressAt = Date.now() - (performance.now() - timeStamp);
	};
	addEventListener(press, remember, true);
}

/** When the user has pressed what this page deals with now: a busy one gets to it later. */
export const findLatestPress = (): number => latestPressAt;
